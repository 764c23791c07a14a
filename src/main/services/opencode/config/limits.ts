/** How large a document may be that reaches the engine through its environment. */

/** In one variable; a larger one travels in pieces. */
export const CONFIG_ENV_LIMIT_BYTES = 30_000;
export const CONFIG_DOCUMENT_LIMIT_BYTES = 200_000;
