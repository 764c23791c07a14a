/**
 * How far the agent may go in an application of the user. Pure: it judges the records that the
 * desktop gives.
 */
import type { HostApp } from '../backends/host-backend.ts';
import { type AppCategory, CLOSED_FOLDERS, KNOWN_APPS, normalizeAppName } from './known-apps.ts';

/** From the lowest to the highest. */
const LEVELS = ['blocked', 'view', 'click', 'full'] as const;
export type AccessLevel = (typeof LEVELS)[number];
export type AccessNeed = Exclude<AccessLevel, 'blocked'>;

/** What the user decided about an application, in place of what is built in. */
export interface AppRule {
  readonly match: string;
  readonly access: AccessLevel;
}

/** Whose windows are this application's own, and what the user decided about others. */
export interface Judgement {
  readonly self: readonly number[];
  readonly rules: readonly AppRule[];
}

export interface AppVerdict {
  readonly access: AccessLevel;
  readonly category: AppCategory;
  readonly warning?: AppWarning;
}

export type PolicyLanguage = 'ru' | 'en';
type AppWarning = 'terminal' | 'ide' | 'system';

const BUILT_IN: Readonly<Record<AppCategory, AccessLevel>> = {
  self: 'blocked',
  'password-manager': 'blocked',
  finance: 'blocked',
  browser: 'view',
  terminal: 'click',
  ide: 'click',
  system: 'full',
  other: 'full',
};

const DENIED = {
  ru: 'действие запрещено правилами',
  en: 'The desktop access policy denies this action',
};
const REFUSALS: Readonly<Record<AppCategory, Readonly<Record<PolicyLanguage, string>>>> = {
  self: {
    ru: 'Это окно Tarn Verdal: агент не управляет самим приложением',
    en: 'The agent cannot control the Tarn Verdal window itself',
  },
  'password-manager': {
    ru: 'менеджер паролей закрыт для агента',
    en: 'Password managers are closed to the agent',
  },
  finance: {
    ru: 'банковские, биржевые и криптовалютные приложения закрыты для агента',
    en: 'Banking, trading and cryptocurrency apps are closed to the agent',
  },
  browser: {
    ru: 'браузер доступен агенту только для просмотра; для сайтов используйте браузер задачи (host_browser_*)',
    en: 'The agent can only view this browser. Use the task browser (host_browser_*) for websites',
  },
  terminal: {
    ru: 'в терминал агент может только нажимать: ввод текста там равен запуску команд; для команд используйте bash',
    en: 'The agent can only click in a terminal. Use bash to run commands',
  },
  ide: {
    ru: 'в среду разработки агент может только нажимать; для правки файлов используйте инструменты файлов',
    en: 'The agent can only click in an IDE. Use file tools to edit files',
  },
  system: DENIED,
  other: DENIED,
};

const ACCESS_RU: Readonly<Record<AccessLevel, string>> = {
  blocked: 'закрыто',
  view: 'только просмотр',
  click: 'только нажатия',
  full: 'полный',
};

const WARNINGS: Readonly<Record<AppWarning, Readonly<Record<PolicyLanguage, string>>>> = {
  terminal: {
    ru: 'Терминал: доступ к нему равен запуску команд на компьютере',
    en: 'Terminal access can run commands on the computer',
  },
  ide: {
    ru: 'Среда разработки: из неё можно запускать команды и менять файлы',
    en: 'The development environment can run commands and modify files',
  },
  system: {
    ru: 'Системное приложение: действия меняют настройки или файлы компьютера',
    en: 'Actions in a system app can change the computer’s settings and files',
  },
};

const TIERS = {
  full: { ru: 'ввод', en: 'typing' },
  click: { ru: 'просмотр и нажатия', en: 'viewing and clicking' },
};

const MAX_REFUSED_NAME = 256;

export function allows(access: AccessLevel, need: AccessNeed): boolean {
  return LEVELS.indexOf(access) >= LEVELS.indexOf(need);
}

export function categorize(app: HostApp, self: readonly number[]): AppCategory {
  if (app.pid > 0 && self.includes(app.pid)) return 'self';
  const names = [app.name, ...(app.otherNames ?? [])];
  const bundleId = app.bundleId?.toLowerCase() ?? '';
  const isPath = /[/\\]/.test(bundleId);
  if (isPath) {
    const folders = bundleId.split(/[/\\]/).slice(0, -1).map(normalizeAppName);
    const closed = CLOSED_FOLDERS.find(([, prefixes]) =>
      folders.some(folder => prefixes.some(prefix => folder.startsWith(prefix))),
    );
    if (closed) return closed[0];
    names.push(lastPart(bundleId));
  }
  const normalized = names.map(normalizeAppName);
  const known = KNOWN_APPS.find(
    row =>
      normalized.some(name => row.names.has(name)) ||
      (!isPath && row.bundleIds.some(maker => isOfMaker(bundleId, maker))),
  );
  return known?.category ?? 'other';
}

function isOfMaker(bundleId: string, maker: string): boolean {
  return bundleId === maker || bundleId.startsWith(maker.endsWith('.') ? maker : `${maker}.`);
}

function ruleMatches({ match }: AppRule, app: HostApp): boolean {
  const text = match.trim().toLowerCase();
  if (text === '') return false;
  const name = normalizeAppName(text);
  const names = [app.name, ...(app.otherNames ?? [])];
  if (names.some(each => normalizeAppName(each) === name)) return true;
  const { bundleId } = app;
  if (!bundleId) return false;
  return text === bundleId.toLowerCase() || name === normalizeAppName(lastPart(bundleId));
}

export function verdictFor(app: HostApp, { self, rules }: Judgement): AppVerdict {
  const category = categorize(app, self);
  if (category === 'self') return { access: 'blocked', category };
  const access = rules.find(rule => ruleMatches(rule, app))?.access ?? BUILT_IN[category];
  const isRisky = category === 'terminal' || category === 'ide' || category === 'system';
  return { access, category, ...(isRisky && { warning: category }) };
}

/** The first line is also a code, by which the pages tell the user what happened. */
export function refusal(app: HostApp, verdict: AppVerdict, language: PolicyLanguage): string {
  const { access, category } = verdict;
  const name = app.name.replace(/[\r\n]+/g, ' ').slice(0, MAX_REFUSED_NAME);
  const level =
    language === 'en' ? `(access: ${access})` : `(уровень доступа: ${ACCESS_RU[access]})`;
  const reason = REFUSALS[category][language];
  return `desktop-access-${category}: ${name}\n${reason}${category === 'self' ? '' : ` ${level}`}`;
}

/** For the user's card. */
export function accessWarning(warning: AppWarning, language: PolicyLanguage): string {
  return WARNINGS[warning][language];
}

/** What an answer for the whole chat covers. To look and to click is one, to write another. */
export function grantOf(
  { name, bundleId }: HostApp,
  need: AccessNeed,
  language: PolicyLanguage = 'ru',
): string {
  const program = lastPart(bundleId ?? '');
  const isTold = program === '' || normalizeAppName(program) === normalizeAppName(name);
  const tier = TIERS[need === 'full' ? 'full' : 'click'][language];
  return `${name}${isTold ? '' : ` (${program})`} · ${tier}`;
}

function lastPart(path: string): string {
  return path.split(/[/\\]/).at(-1) ?? '';
}
