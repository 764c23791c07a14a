/** Finds the window or application that the agent names. */
import { appOf, type HostApp, type ScreenWindow } from '../backends/host-backend.ts';
import { normalizeAppName } from './known-apps.ts';
import { isClosed } from './screen-judgement.ts';
import type { JudgedScreen } from './tool-guard.ts';

export interface WantedWindow {
  readonly pid?: number | undefined;
  readonly app?: string | undefined;
  readonly title?: string | undefined;
}

const NO_WINDOWS = 'На этой платформе нельзя определить окна приложений';

/** Titles of closed applications are never matched: nobody finds out by guessing what they show. */
export function matchWindow(
  { state, judgement }: JudgedScreen,
  { pid, app, title }: WantedWindow,
): ScreenWindow | undefined {
  const isNamed = title !== undefined || pid !== undefined;
  const candidates = state.windows
    .filter(window => !window.aux && (isNamed || !window.minimized))
    .filter(window => pid === undefined || window.pid === pid)
    .filter(window => app === undefined || isCalled(window, app));
  if (title === undefined) return candidates[0];
  const open = candidates.filter(window => !isClosed(window, judgement));
  const wanted = title.toLowerCase();
  return (
    open.find(window => window.title.toLowerCase() === wanted) ??
    open.find(window => window.title.toLowerCase().includes(wanted))
  );
}

function isCalled({ name, bundleId = '' }: HostApp, app: string): boolean {
  const wanted = normalizeAppName(app);
  return normalizeAppName(name) === wanted || normalizeAppName(bundleId) === wanted;
}

/** The frontmost one of others without a name; a text is why there is none. */
export function namedApp(
  screen: JudgedScreen | null,
  { pid, app }: Omit<WantedWindow, 'title'>,
): HostApp | string {
  if (!screen) return NO_WINDOWS;
  const { state, judgement } = screen;
  const { frontmost } = state;
  if (app === undefined && pid === undefined) {
    const isOurs = (each: HostApp) => judgement.self.includes(each.pid);
    if (frontmost && !isOurs(frontmost)) return frontmost;
    const other = state.windows.find(window => !window.aux && !window.minimized && !isOurs(window));
    return other ? appOf(other) : 'Нет открытых окон других приложений';
  }
  const window = matchWindow(screen, { pid, app });
  if (window) return appOf(window);
  const fits =
    frontmost &&
    (pid === undefined || frontmost.pid === pid) &&
    (app === undefined || normalizeAppName(frontmost.name) === normalizeAppName(app));
  if (fits) return frontmost;
  const wanted = app === undefined ? `с pid ${pid}` : `«${app}»`;
  return `Приложение ${wanted} не найдено среди открытых окон: посмотрите window_list`;
}
