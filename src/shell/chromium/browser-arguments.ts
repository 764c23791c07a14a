import type { OsFamily } from '../shell.ts';

export interface BrowserLaunch {
  readonly os: OsFamily;
  /** The browser's own folder. */
  readonly folder: string;
  /** Where our server of pages listens, which is the browser's only way to any other host. */
  readonly port: number;
  readonly unseen: boolean;
  /** What pages hear of the user's language. The browser itself may not speak it. */
  readonly locale: string;
  /** The superuser cannot have the browser's sandbox. */
  readonly superuser: boolean;
}

/** Browsers connect to nobody on this port. */
export const NOWHERE = 'http://127.0.0.1:9';

/** What a browser does for people who surf, and an application's windows have no use for. */
export const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-sync',
  '--disable-save-password-bubble',
  '--disable-search-engine-choice-screen',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  // It asks for parts of its own all the same.
  `--component-updater=url-source=${NOWHERE}`,
  // The windows keep no passwords, and opening the system's keyring may ask the user for one.
  '--password-store=basic',
  `--disable-features=${[
    'AutofillServerCommunication',
    // It compiles our scripts anew at every start, although the browser has kept them compiled.
    'BackgroundResourceFetch',
    'CertificateTransparencyComponentUpdater',
    'GlobalMediaControls',
    'InterestFeedContentSuggestions',
    'MediaRouter',
    'NetworkTimeServiceQuerying',
    'OptimizationHints',
    // The view of PDF files would offer to put them into an account of the browser's maker.
    'PdfSaveToDrive',
    'Translate',
  ].join()}`,
];

/** Without a screen, and yet at full speed. */
export const HEADLESS = [
  '--headless=new',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
];

const UNSEEN = [...HEADLESS, '--screen-info={1920x1080}', '--mute-audio'];

/**
 * Servers of this computer are reached without us, as every page of theirs expects. Our own hosts
 * end in "localhost" too: without the first rule the browser would look for them by itself.
 */
const NOT_THROUGH_US = ['<-loopback>', 'localhost', '127.0.0.1', '[::1]'];

export function browserArguments(launch: BrowserLaunch, firstPage: string): readonly string[] {
  return [
    '--remote-debugging-pipe',
    `--proxy-server=http://127.0.0.1:${launch.port}`,
    `--proxy-bypass-list=${NOT_THROUGH_US.join(';')}`,
    // Calls between peers would go past us.
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    // A framed page could otherwise take the focus, and with it the keys that the user types.
    '--enable-features=BlockingFocusWithoutUserActivation',
    `--accept-lang=${launch.locale}`,
    ...(launch.unseen ? UNSEEN : []),
    ...windowArguments(launch, firstPage),
  ];
}

/** Also opens one more window in a browser that runs already. */
export function windowArguments(launch: BrowserLaunch, page: string): readonly string[] {
  return [
    `--user-data-dir=${launch.folder}`,
    ...QUIET,
    ...(launch.os === 'linux' && !launch.unseen ? ['--ozone-platform=x11'] : []),
    ...(launch.superuser ? ['--no-sandbox', '--test-type'] : []),
    `--app=${page}`,
  ];
}
