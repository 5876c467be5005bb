/** Spread on what the arrow keys stop at: `<ButtonBase {...rowFocus}>`. In a page that is all it takes. */
export const rowFocus = { 'data-row-focus': true } as const;

export function rowsIn(list: Element): HTMLElement[] {
  return Array.from(list.querySelectorAll<HTMLElement>('[data-row-focus]'));
}

/** The rows of a list on either side of an element, the nearest first. */
export function rowsAround(element: Element, list: Element): Record<'below' | 'above', HTMLElement[]> {
  const lying = (where: number) => rowsIn(list).filter((row) => element.compareDocumentPosition(row) & where);
  return { below: lying(Node.DOCUMENT_POSITION_FOLLOWING), above: lying(Node.DOCUMENT_POSITION_PRECEDING).reverse() };
}

type ArrowEvent = Pick<KeyboardEvent, 'key' | 'preventDefault'>;

export function directionOf({ key }: ArrowEvent): 'below' | 'above' | undefined {
  return ({ ArrowDown: 'below', ArrowUp: 'above' } as const)[key];
}

/** For the element around a list in a dialog or a sheet: the arrow keys move the focus from row to row. */
export function moveRowFocus(event: ArrowEvent & { readonly currentTarget: Element }): void {
  const { activeElement } = document;
  const direction = directionOf(event);
  const next = direction && activeElement && rowsAround(activeElement, event.currentTarget)[direction][0];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
