/** By the window's width in CSS pixels. */
export const WINDOW_CLASS_MIN_WIDTH = {
  compact: 0,
  medium: 600,
  expanded: 840,
  large: 1200,
  extraLarge: 1600,
} as const;

export type WindowClass = keyof typeof WINDOW_CLASS_MIN_WIDTH;

export const RADIUS = { xs: '2px', sm: '4px', md: '8px', lg: '12px', xl: '16px', pill: '28px' } as const;

/** Styles for a button with a picture, which else hides the ring around what has the focus. */
export const FOCUS_ABOVE_PICTURE = {
  '&:focus-visible::after': {
    content: '""',
    position: 'absolute',
    inset: 0,
    border: '2px solid',
    borderColor: 'primary.main',
    borderRadius: 'inherit',
  },
} as const;

/** Makes what is 32 pixels high as easy to hit as what is 40 pixels high. */
export const TOUCH_AREA = {
  position: 'relative',
  '&::after': { content: '""', position: 'absolute', inset: '-4px 0' },
} as const;

/** Styles for a text that ends in dots where it would need more lines. A word that is longer than a line is broken. */
export function atMostLines(lines: number) {
  return {
    overflow: 'hidden',
    overflowWrap: 'anywhere',
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: lines,
  } as const;
}

const NARROWEST_DETAIL_PANEL = 320;
const DEFAULT_DETAIL_PANEL = 412;

/** Columns of a grid of cards. */
export function columnsFor(width: number): number {
  return Math.floor(Math.min(Math.max(width / 400, 1), 3));
}

/** The stored width, as far as the window has room for it. */
export function detailPanelWidthFor(storedWidth: number, windowWidth: number): number {
  const widest = Math.max(NARROWEST_DETAIL_PANEL, 0.4 * windowWidth);
  const wanted = Number.isFinite(storedWidth) ? storedWidth : DEFAULT_DETAIL_PANEL;
  return Math.min(Math.max(wanted, NARROWEST_DETAIL_PANEL), widest);
}
