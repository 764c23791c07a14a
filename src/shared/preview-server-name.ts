/** The name that a task gives to a server that shows its work. */
export const SERVER_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,39}$/;
