/** Height of a day heading or a play, in pixels. */
export const ROW_HEIGHT = 64;
