import type { KeyboardEvent } from 'react';

/** Spread on what the arrow keys stop at: `<ButtonBase {...rowFocus}>`. */
export const rowFocus = { 'data-row-focus': true } as const;

/** For the element around a list: the arrow keys move the focus from row to row. */
export function moveRowFocus(event: KeyboardEvent<HTMLElement>): void {
  const { activeElement } = document;
  if (!activeElement || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return;
  const rows = Array.from(event.currentTarget.querySelectorAll<HTMLElement>('[data-row-focus]'));
  const lies = (row: HTMLElement, where: number) => (activeElement.compareDocumentPosition(row) & where) !== 0;
  const next =
    event.key === 'ArrowDown'
      ? rows.find((row) => lies(row, Node.DOCUMENT_POSITION_FOLLOWING))
      : rows.findLast((row) => lies(row, Node.DOCUMENT_POSITION_PRECEDING));
  if (!next) return;
  event.preventDefault();
  next.focus();
}
