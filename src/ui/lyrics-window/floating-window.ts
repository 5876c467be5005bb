/**
 * An empty window that this page draws into, and that closes with it. It stays above all others where the browser has
 * picture-in-picture for documents. Browsers open one only soon after a press.
 */
export async function openFloatingWindow(width: number, height: number): Promise<Window> {
  if (window.documentPictureInPicture) return window.documentPictureInPicture.requestWindow({ width, height });
  const popup = window.open('', '_blank', `popup,width=${width},height=${height}`);
  if (!popup) throw new Error('The browser has blocked the window');
  window.addEventListener('pagehide', () => popup.close(), { once: true });
  return popup;
}
