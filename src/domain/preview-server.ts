/** The servers that a task starts to show its work in the Browser panel. */

export const SERVER_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,39}$/;
/** The most lines of a server's output that are read at once. */
export const MAX_LOG_LINES = 2000;
