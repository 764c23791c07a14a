/**
 * What a build decides, all in one place. `npm run package` writes the values anew into the package;
 * those here reach nobody: nothing is ever sent anywhere by accident.
 */
import values from './build-values.json' with { type: 'json' };
import pinnedFiles from './pinned-files.json' with { type: 'json' };

export const APPLICATION_NAME = 'Tarn Verdal';

/** Two letters that begin every key of the model router; they let the log recognise a key. */
export const ROUTER_KEY_PREFIX = 'tv';

/** Stands before the token that a sandboxed engine sends in place of a router key. */
export const SANDBOX_KEY_PREFIX = `${ROUTER_KEY_PREFIX}_sbx_`;

/** The product's page on the web; the router and the providers behind it are told it. */
export const PRODUCT_URL = values.productUrl;
export const DEFAULT_ROUTER_URL = values.routerUrl;
/** Where a new account is made, in the system's browser. */
export const REGISTER_URL = `${DEFAULT_ROUTER_URL}/#auth/register`;

/** Where the releases of each update channel lie; without an address nobody looks for any. */
export const FEED_BASES: Readonly<Record<'stable' | 'nightly', string>> = values.feeds;

/** What the user runs on a server of their own to install the maker's program there. */
export const SERVER_INSTALL_COMMAND = `curl -fsSL '${
  new URL('/server/install.sh', FEED_BASES.stable || PRODUCT_URL).href
}' | sudo bash`;

/** The folder on the web with the images of the virtual machine; none is fetched when empty. */
export const SANDBOX_FEED_URL = values.imageFeed;

/** The public key (Ed25519, as PEM) without whose signature no update is installed. */
export const UPDATE_KEY = values.updateKey;

/** Where error reports go, with the public key and the project's number; nowhere when empty. */
export const ERROR_REPORTS_DSN = values.errorReports;

/** The commit that the build was made from, if it is known. */
export const SOURCE_REVISION = values.revision;

/**
 * The SHA-256 digests of the agent engine's program, by system and processor. A package knows the one
 * that it carries. A system without any takes the program unchecked.
 */
export const OPENCODE_CHECKSUMS: Readonly<Record<string, readonly string[]>> = values.engineDigests;

export interface PinnedFile {
  readonly url: string;
  readonly size: number;
  /** The SHA-256 digest in lower-case hexadecimal digits. */
  readonly sha256: string;
}

export type PinnedFiles = Readonly<Record<string, PinnedFile>>;

/** The files that the application fetches when they are needed, by name. `npm run pin` writes them. */
export const PINNED_FILES: PinnedFiles = pinnedFiles;
