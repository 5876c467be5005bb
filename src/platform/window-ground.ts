/**
 * A style sheet in the data folder: how a window looks before the page runs. The page writes it, the host puts it into
 * what it serves.
 */
export const GROUND_FILE = 'window-ground.css';
