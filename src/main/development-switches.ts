import { DEFAULT_ROUTER_URL } from '../shared/build-settings.ts';

/** What a developer or a test can change from outside; an installed build ignores all of it. */
export interface DevelopmentSwitches {
  /** The address of a development server that serves the page. */
  readonly devUrl: string | undefined;
  /** A script nonce that the policy admits, for that server's own scripts. */
  readonly devNonce: string | undefined;
  /** The model router to use in place of the one in the settings. */
  readonly routerUrl: string | undefined;
  /** As PEM: that of a router over TLS which no authority knows, and whose pages are also in the clear. */
  readonly routerCertificate: string | undefined;
  /** As JSON, in place of what is shipped. */
  readonly cloudCatalog: string | undefined;
  /** No core: the page brings its own answers. */
  readonly mock: boolean;
  /** Links count as opened and open nothing. */
  readonly noBrowser: boolean;
  /** Nothing appears on the screen. */
  readonly background: boolean;
  readonly startHash: string | undefined;
  readonly fast: boolean;
  /** The log tells every phase of the engine's work. */
  readonly traceEvents: boolean;
  /** Of the virtual machine: its name, the folder of its disk, and where its image is found. */
  readonly wslDistro: string | undefined;
  readonly wslDir: string | undefined;
  readonly sandboxFeed: string | undefined;
  readonly sandboxManifestDir: string | undefined;
}

export function developmentSwitches(
  environment: NodeJS.ProcessEnv,
  packaged: boolean,
): DevelopmentSwitches {
  const value = (name: string) => (packaged ? undefined : environment[name] || undefined);
  const devUrl = value('TARN_VERDAL_DEV_URL');
  return {
    devUrl,
    devNonce: devUrl && value('TARN_VERDAL_DEV_NONCE'),
    routerUrl: value('TARN_VERDAL_ROUTER'),
    routerCertificate: value('TARN_VERDAL_ROUTER_CERTIFICATE'),
    cloudCatalog: value('TARN_VERDAL_CLOUD_CATALOG'),
    mock: value('TARN_VERDAL_MOCK') !== undefined,
    noBrowser: value('TARN_VERDAL_NO_BROWSER') !== undefined,
    background: value('TARN_VERDAL_BACKGROUND') !== undefined,
    startHash: value('TARN_VERDAL_START_HASH'),
    fast: value('TARN_VERDAL_FAST') !== undefined,
    traceEvents: value('TARN_VERDAL_TRACE_EVENTS') !== undefined,
    wslDistro: value('TARN_VERDAL_WSL_DISTRO'),
    wslDir: value('TARN_VERDAL_WSL_DIR'),
    sandboxFeed: value('TARN_VERDAL_SANDBOX_FEED'),
    sandboxManifestDir: value('TARN_VERDAL_SANDBOX_MANIFEST_DIR'),
  };
}

/**
 * Where the system's browser finds a page of the router. The one that takes its place has the pages of
 * the account too, and browsers would warn of its certificate: the same port shows them in the clear.
 */
export function routerPage(
  url: string,
  { routerUrl, routerCertificate }: Pick<DevelopmentSwitches, 'routerUrl' | 'routerCertificate'>,
): string {
  const own = routerUrl?.replace(/\/+$/, '');
  if (!own) return url;
  const router = [own, DEFAULT_ROUTER_URL].find(each => url === each || url.startsWith(`${each}/`));
  if (router === undefined) return url;
  const pages = routerCertificate ? own.replace(/^https:/, 'http:') : own;
  return pages + url.slice(router.length);
}
