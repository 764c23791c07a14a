/** The limits of what computers hand each other. */

/** The largest resource that one fetches from another, and the largest file that is saved there. */
export const PEER_FILE_BYTES_MAX = 11 * 1024 * 1024;

export const PEER_CHAT_TITLE_MAX = 300;

/** A message that waits for an absent computer is dropped a day after it was written. */
export const DEFERRED_TTL_MS = 24 * 60 * 60 * 1000;
export const DEFERRED_PER_COMPUTER = 20;
export const DEFERRED_TOTAL_MAX = 200;

/** An authenticator code. */
export const APPROVAL_CODE_LENGTH = 6;
export const APPROVAL_CODE_PATTERN = /^[0-9]{6}$/;
