/** The first link in a text: applications share one with words around it, and people leave its beginning out. */
export function findLink(text: string): URL | null {
  const [, link] = /(?:https?:\/\/)?((?:[\w-]+\.)+[a-z]+\/[!-~]*)/i.exec(text) ?? [];
  return link ? URL.parse(`https://${link}`) : null;
}
