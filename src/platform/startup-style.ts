/**
 * Style sheet for a window whose page isn't running yet. The page saves it in the data folder, and the host inserts it
 * into the page's HTML.
 */
export const STARTUP_STYLE_FILE = 'window-ground.css';
