/** The applications in which people call one another, and the browsers in which they do. */

export interface CallApp {
  /** Stored with the call. */
  readonly id: string;
  readonly name: string;
  readonly names?: { readonly en: string };
  /** The names and bundle identifiers of its processes. */
  readonly processes: Partial<Record<'darwin' | 'win32' | 'linux', readonly string[]>>;
  /** By which its page is known in a browser. */
  readonly windowTitles?: readonly RegExp[];
  /** Messengers also take the microphone for a voice message: that is no call. */
  readonly minHoldSeconds?: number;
}

const MESSENGER_MIN_HOLD_SECONDS = 25;

/** When several hold the microphone, the first one is recorded. */
export const CALL_APPS: readonly CallApp[] = [
  {
    id: 'zoom',
    name: 'Zoom',
    processes: {
      darwin: ['zoom.us', 'us.zoom.xos'],
      win32: ['Zoom.exe'],
      linux: ['zoom', 'ZoomLauncher'],
    },
  },
  {
    id: 'meet',
    name: 'Google Meet',
    processes: {},
    windowTitles: [/^Meet\s*[-–—:]/iu, /\bGoogle Meet\b/iu, /\bmeet\.google\.com\b/iu],
  },
  {
    id: 'telemost',
    name: 'Яндекс Телемост',
    names: { en: 'Yandex Telemost' },
    processes: {
      darwin: ['ru.yandex.desktop.telemost', 'Yandex.Telemost', 'Яндекс Телемост'],
      win32: ['YandexTelemost.exe'],
    },
    windowTitles: [/телемост/iu, /\btelemost\b/iu],
  },
  {
    id: 'teams',
    name: 'Microsoft Teams',
    processes: {
      darwin: [
        'com.microsoft.teams2',
        'MSTeams',
        'Microsoft Teams',
        'com.microsoft.teams',
        'Microsoft Teams classic',
      ],
      win32: ['ms-teams.exe', 'ms-teams_modulehost.exe', 'Teams.exe'],
      linux: ['teams-for-linux', 'teams'],
    },
    windowTitles: [
      /\bMicrosoft Teams\b/iu,
      /\bteams\.microsoft\.com\b/iu,
      /\bteams\.live\.com\b/iu,
    ],
  },
  {
    id: 'telegram',
    name: 'Telegram',
    processes: {
      darwin: ['ru.keepcoder.Telegram', 'com.tdesktop.Telegram', 'Telegram'],
      win32: ['Telegram.exe'],
      linux: ['telegram-desktop', 'Telegram'],
    },
    minHoldSeconds: MESSENGER_MIN_HOLD_SECONDS,
  },
  {
    id: 'slack',
    name: 'Slack',
    processes: {
      darwin: ['com.tinyspeck.slackmacgap', 'Slack'],
      win32: ['slack.exe'],
      linux: ['slack'],
    },
    minHoldSeconds: MESSENGER_MIN_HOLD_SECONDS,
  },
];

const BROWSER_LABELS = new Map([
  ['google chrome', 'Chrome'],
  ['chrome', 'Chrome'],
  ['microsoft edge', 'Edge'],
  ['msedge', 'Edge'],
  ['firefox', 'Firefox'],
  ['safari', 'Safari'],
  ['arc', 'Arc'],
  ['brave browser', 'Brave'],
  ['brave', 'Brave'],
  ['opera', 'Opera'],
  ['chromium', 'Chromium'],
  ['vivaldi', 'Vivaldi'],
]);
const YANDEX_NAMES = ['yandex', 'browser', 'yandex-browser', 'yandex browser', 'яндекс браузер'];

export function callAppName({ name, names }: CallApp, language: 'ru' | 'en'): string {
  return (language === 'en' && names?.en) || name;
}

/** Also translates the name that is stored with a call. Unknown names stay as they are. */
export function callBrowserName(name: string, language: 'ru' | 'en'): string {
  const known = name.toLowerCase();
  if (YANDEX_NAMES.includes(known)) return language === 'en' ? 'Yandex Browser' : 'Яндекс Браузер';
  return BROWSER_LABELS.get(known) ?? name;
}
