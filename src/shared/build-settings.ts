/**
 * What a build decides, all in one place. The addresses end in `.invalid` until the services
 * exist: nothing is ever sent anywhere by accident.
 */
export const APPLICATION_NAME = 'Tarn Verdal';

/** Two letters that begin every key of the model router; they let the log recognise a key. */
export const ROUTER_KEY_PREFIX = 'tv';

/** Stands before the token that a sandboxed engine sends in place of a router key. */
export const SANDBOX_KEY_PREFIX = `${ROUTER_KEY_PREFIX}_sbx_`;

export const DEFAULT_ROUTER_URL = 'https://router.tarn-verdal.invalid';
/** Where a new account is made, in the system's browser. */
export const REGISTER_URL = `${DEFAULT_ROUTER_URL}/#auth/register`;
