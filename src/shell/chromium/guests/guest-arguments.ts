import { HEADLESS, NOWHERE, QUIET } from '../browser-arguments.ts';

export interface GuestLaunch {
  /** The browser's own folder. */
  readonly folder: string;
  /** The proxy of pages that are in no context of their own. */
  readonly proxy: string;
  /** What pages hear of the browser; its own word would tell that nobody sees it. */
  readonly userAgent: string;
  readonly locale: string;
  /** How many pixels of the screen make one of a page. */
  readonly scale: number;
  readonly silent: boolean;
  /** The superuser cannot have the browser's sandbox. */
  readonly superuser: boolean;
}

/** Servers of this computer are reached through our proxy too. */
export const NOT_PAST_PROXY = '<-loopback>';

/** A browser that nobody sees, for pages of the web. All that it wants of a network passes a proxy. */
export function guestArguments(launch: GuestLaunch): readonly string[] {
  return [
    '--remote-debugging-pipe',
    ...HEADLESS,
    '--no-startup-window',
    `--user-data-dir=${launch.folder}`,
    ...QUIET,
    // It asks its maker who is signed in there, although users may visit the same host.
    `--gaia-url=${NOWHERE}`,
    `--google-apis-url=${NOWHERE}`,
    `--proxy-server=${launch.proxy}`,
    `--proxy-bypass-list=${NOT_PAST_PROXY}`,
    // Whatever forgot the proxy finds no host.
    '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    '--disable-quic',
    // Many sites turn away a browser that says it is a machine's.
    '--disable-blink-features=AutomationControlled',
    `--user-agent=${launch.userAgent}`,
    `--accept-lang=${launch.locale}`,
    `--force-device-scale-factor=${launch.scale}`,
    `--screen-info={1920x1080 devicePixelRatio=${launch.scale}}`,
    // A page that failed shows why, until somebody asks for it again.
    '--disable-auto-reload',
    ...(launch.silent ? ['--mute-audio'] : []),
    ...(launch.superuser ? ['--no-sandbox', '--test-type'] : []),
  ];
}
