/** Elsewhere it offers nothing that helps in a player: to print the page, or to read its source. */
export function keepBrowserMenuForText(view: Window): void {
  view.addEventListener('contextmenu', (event) => {
    const target = event.target as Element;
    const selection = view.getSelection();
    const isSelected = selection?.type === 'Range' && selection.containsNode(target, true);
    if (!isSelected && !target.matches(':read-write')) event.preventDefault();
  });
}
