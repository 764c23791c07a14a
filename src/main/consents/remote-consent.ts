/** What the user is asked on this computer before an agent on another one may do more. */
import { networkModeForUi } from '../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { MessageBoxOptions } from '../../shell/shell.ts';

const ACTION_DETAIL_MAX = 1200;

const TEXTS = {
  ru: {
    'session-settings': (computer: string) => `Изменить доступ сессии на ${computer}?`,
    'desktop-action': (computer: string) => `Разрешить действие вне песочницы на ${computer}?`,
    asks: (computer: string) =>
      `Агент на ${computer} просит действовать с рабочим столом или программами этого компьютера:`,
    warning: 'Разрешайте, только если ждёте этого.',
    buttons: ['Разрешить один раз', 'Отмена'],
  },
  en: {
    'session-settings': (computer: string) => `Change session access on ${computer}?`,
    'desktop-action': (computer: string) => `Allow an action outside the sandbox on ${computer}?`,
    asks: (computer: string) =>
      `The agent on ${computer} asks to act on that computer's desktop or programs:`,
    warning: 'Allow only if you expect it.',
    buttons: ['Allow once', 'Cancel'],
  },
} as const;

const ACCESS_TEXTS = {
  ru: {
    question: 'Применить эти настройки доступа к сессии на другом компьютере?',
    isolation: 'Изоляция',
    isolations: { vm: 'Виртуальная машина', process: 'Песочница процесса', none: 'Без изоляции' },
    network: 'Сеть',
    networks: {
      'router-only': 'Только Tarn LLM',
      allowlist: 'Разрешённые домены',
      full: 'Полный доступ',
    },
    approvals: 'Подтверждения',
    approvalModes: { always: 'Спрашивать всегда', 'auto-read': 'Авто для чтения', auto: 'Авто' },
    browser: 'Браузер',
    computerUse: 'Управление компьютером',
    folders: { rw: 'Чтение и запись', ro: 'Только чтение' },
  },
  en: {
    question: 'Apply these access settings to the session on the other computer?',
    isolation: 'Isolation',
    isolations: { vm: 'Virtual machine', process: 'Process sandbox', none: 'No isolation' },
    network: 'Network',
    networks: { 'router-only': 'Tarn LLM only', allowlist: 'Allowed domains', full: 'Full access' },
    approvals: 'Approvals',
    approvalModes: { always: 'Always ask', 'auto-read': 'Auto for reads', auto: 'Auto' },
    browser: 'Browser',
    computerUse: 'Computer use',
    folders: { rw: 'Read and write', ro: 'Read only' },
  },
} as const;

/** What of a task's settings widens what its agent reaches. */
export type SessionAccess = Pick<
  TaskSettings,
  'folders' | 'isolation' | 'network' | 'approvals' | 'tools'
>;

export type RemoteConsentRequest =
  | {
      readonly kind: 'session-settings';
      readonly computer: string;
      readonly settings: SessionAccess;
    }
  | { readonly kind: 'desktop-action'; readonly computer: string; readonly summary: string };

/** The first button allows it. */
export function remoteConsent(
  language: 'ru' | 'en',
  request: RemoteConsentRequest,
): MessageBoxOptions {
  const { [request.kind]: message, buttons } = TEXTS[language];
  return {
    kind: 'warning',
    title: APPLICATION_NAME,
    message: message(request.computer),
    detail: detailOf(language, request),
    buttons,
    defaultButton: 1,
    cancelButton: 1,
  };
}

export function sessionAccessDetail(language: 'ru' | 'en', settings: SessionAccess): string {
  const texts = ACCESS_TEXTS[language];
  const { isolation, network, approvals, tools, folders } = settings;
  const mode = networkModeForUi(network.mode);
  const domains = mode === 'allowlist' ? network.allowlist.join(', ') : '';
  const mark = (isOn: boolean) => (isOn ? '✓' : '—');
  return [
    texts.question,
    `${texts.isolation}: ${texts.isolations[isolation]}`,
    `${texts.network}: ${texts.networks[mode]}${domains && ` — ${domains}`}`,
    `${texts.approvals}: ${texts.approvalModes[approvals]}`,
    `${texts.browser}: ${mark(tools.browser)}; ${texts.computerUse}: ${mark(tools.computerUse)}`,
    ...folders.map(folder => `${texts.folders[folder.mode]}: ${folder.path}`),
  ].join('\n');
}

function detailOf(language: 'ru' | 'en', request: RemoteConsentRequest): string {
  switch (request.kind) {
    case 'session-settings':
      return sessionAccessDetail(language, request.settings);
    case 'desktop-action': {
      const { asks, warning } = TEXTS[language];
      const text = [asks(request.computer), request.summary, warning].join('\n\n');
      return text.slice(0, ACTION_DETAIL_MAX);
    }
  }
}
