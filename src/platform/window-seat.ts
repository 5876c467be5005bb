/** Why the host closes the connection of a page: only one window plays at a time. */
export const SEAT_TAKEN = 4001;
export const SEAT_LOST = 4002;
/** The page asks for the connection here; with "take-over" it gets it even when another window has it. */
export const BRIDGE_PATH = '/bridge';
export const TAKE_OVER = 'take-over';
/** Names the host's secret: in the page's local storage, where the entrance puts it, and in the query of an address. */
export const SECRET = 'secret';
