/** The page asks for the connection here, and says which page it is. */
export const BRIDGE_PATH = '/bridge';
export const PAGE = 'page';
/** With this it gets the connection even when another window has it. */
export const TAKE_OVER = 'take-over';
/** With this it goes on where its connection has broken off. */
export const RETURN = 'return';
/** Names the host's secret: in the page's local storage, where the entrance puts it, and in the query of an address. */
export const SECRET = 'secret';
/** The code of a connection that nobody has closed. Any other one ended for good. */
export const BROKEN_OFF = 1006;
/** The page or the host has ended. */
export const SEAT_LEFT = 4000;
/** Why the host closes the connection of a page: only one window plays at a time. */
export const SEAT_TAKEN = 4001;
export const SEAT_LOST = 4002;
