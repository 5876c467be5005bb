/** Sets the alpha to 255. Colours are stored as one number, with a byte each for alpha, red, green and blue. */
export function opaque(argb: number): number {
  return (argb | 0xff000000) >>> 0;
}

/** "#rrggbb", without the alpha. */
export function hexOf(argb: number): string {
  return `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`;
}

/** "#rrggbbaa". */
export function cssColorOf(argb: number): string {
  return hexOf(argb) + (argb >>> 24).toString(16).padStart(2, '0');
}
