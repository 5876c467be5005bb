/** Makes what is 32 pixels high as easy to hit as what is 40 pixels high. */
export const TOUCH_AREA = {
  position: 'relative',
  '&::after': { content: '""', position: 'absolute', inset: '-4px 0' },
} as const;
