/**
 * What a build decides, all in one place. The addresses end in `.invalid` until the services
 * exist: nothing is ever sent anywhere by accident.
 */
export const APPLICATION_NAME = 'Tarn Verdal';

/** Two letters that begin every key of the model router; they let the log recognise a key. */
export const ROUTER_KEY_PREFIX = 'tv';

/** Stands before the token that a sandboxed engine sends in place of a router key. */
export const SANDBOX_KEY_PREFIX = `${ROUTER_KEY_PREFIX}_sbx_`;

/** The product's page on the web; the router and the providers behind it are told it. */
export const PRODUCT_URL = 'https://tarn-verdal.invalid';
export const DEFAULT_ROUTER_URL = 'https://router.tarn-verdal.invalid';
/** Where a new account is made, in the system's browser. */
export const REGISTER_URL = `${DEFAULT_ROUTER_URL}/#auth/register`;

/**
 * The SHA-256 digests of the agent engine's program in the version that `package.json` pins, by
 * system and processor. A system without any takes the program unchecked.
 */
export const OPENCODE_CHECKSUMS: Readonly<Record<string, readonly string[]>> = {
  // Also those of the build for processors without AVX2.
  'linux-x64': ['7df4e4136301f16589b0f30bf91a61380fca5f8ef22dd36570f5ebe1d4ec802c'],
  'linux-arm64': ['dab85b46f4ea4813da5367997f99a60aab64a2118d58ebf552980e792747436c'],
};
