/** "#AARRGGBB". */
export function formatColor(argb: number): string {
  return `#${(argb >>> 0).toString(16).toUpperCase().padStart(8, '0')}`;
}

/** Accepts "RRGGBB" and "AARRGGBB", with or without "#". Returns null for any other text. */
export function parseColor(text: string): number | null {
  const digits = /^#?((?:[0-9a-f]{2}){3,4})$/i.exec(text.trim())?.[1];
  return digits ? Number.parseInt(digits.padStart(8, 'F'), 16) : null;
}
