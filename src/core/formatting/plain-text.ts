const entities = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }));

/** What a browser would show of a piece of HTML: services mark words in their texts and escape others. */
export function plainText(html: string): string {
  return decodeEntities(html.replaceAll(/<[^>]*>/g, ''));
}

/** For texts that are escaped but hold no tags. */
export function decodeEntities(text: string): string {
  return text.replaceAll(/&(?:#(\d{1,6})|#x([\da-f]{1,5})|(\w+));/gi, (entity, decimal, hexadecimal, name) => {
    if (name) return entities.get(name) ?? entity;
    return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16));
  });
}
