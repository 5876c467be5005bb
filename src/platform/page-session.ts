/** The path at which a page connects to the host, with its ID in the parameter `PAGE`. */
export const BRIDGE_PATH = '/bridge';
export const PAGE = 'page';
/** Takes the connection over from another window. */
export const TAKE_OVER = 'take-over';
/** Resumes a broken connection. */
export const RETURN = 'return';
/** Name of the host's secret in the page's local storage and in URL queries. */
export const SECRET = 'secret';
/** Close code of a broken connection. All other codes are final. */
export const BROKEN_OFF = 1006;
/** The page or the host has ended. */
export const SESSION_ENDED = 4000;
/** Only one window can be connected at a time. "Occupied": another one is. "Lost": another one has taken over. */
export const SESSION_OCCUPIED = 4001;
export const SESSION_LOST = 4002;
