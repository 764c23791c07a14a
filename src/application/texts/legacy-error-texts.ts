/** Failures as the router, the engine and earlier versions worded them, in chats that are kept. */
import type { Translator } from './translator.ts';

type Found = Readonly<Record<string, string | undefined>>;
type Wording = readonly [pattern: RegExp, text: (t: Translator, found: Found) => string];

const ROUTER_WORDINGS: readonly Wording[] = [
  [
    /^(?:remote-turn-execution-unconfirmed|Не удалось подтвердить выполнение запроса на сервере\. Запрос не отправлялся повторно\. Проверьте историю сервера или остановите задачу перед новой отправкой\.)$/,
    t => t('remote.error.turnUnconfirmed'),
  ],
  [
    /^(?:router-connection-unavailable|Нет связи с роутером(?:\. Проверьте подключение к сети и отправьте сообщение ещё раз\.)?)$/,
    t => t('error.router.unreachable'),
  ],
  [
    /^(?:agent-output-token-limit|Ответ превысил лимит выходных токенов модели)$/,
    t => t('error.agentOutputTokenLimit'),
  ],
  [
    /^(?:agent-provider-auth|Роутер отклонил ключ)(?:: (?<detail>.+))?$/s,
    (t, { detail }) => withDetail(t('error.router.keyRejected'), detail),
  ],
  [
    /^(?:agent-upstream-unavailable(?: \((?<code>\d+)\))?|Модель сейчас недоступна у провайдера(?: \((?<status>\d+)\))?\. Повторите позже или выберите другую модель\.)$/,
    (t, { code, status = code }) =>
      status === undefined ? t('error.upstream') : t('error.upstreamWithStatus', { status }),
  ],
  [
    /^agent-router-error \(402\): Insufficient (?:credits|balance)\b/i,
    t => t('error.insufficientBalance'),
  ],
  [
    /^(?:agent-router-error|Ошибка роутера)(?<status> \(\d+\))?(?:: (?<detail>.+))?$/s,
    (t, { status = '', detail }) => {
      const known = detail === 'неизвестная ошибка' ? undefined : detail;
      return t('error.router.failed', { status, detail: known ?? t('error.router.unknown') });
    },
  ],
  [
    /^(?:agent-runtime-error: (?<name>.+)|Ошибка агента \((?<named>.+)\))$/,
    (t, { named = '', name = named }) =>
      isAgentService(name) ? t('error.agentService') : t('error.agentRuntime', { name }),
  ],
];

const SERVICE_WORDINGS: readonly Wording[] = [
  [/^another task is running in a different environment$/, t => t('chat.error.environmentBusy')],
  [/^Окружение задачи остановлено$/, t => t('chat.permission.note.environmentStopped')],
  [/^the agent is still answering$/, t => t('chat.error.stillAnswering')],
  [/^model unavailable$/, t => t('chat.error.modelUnavailable')],
  [
    /^(?:Insufficient balance|Недостаточно средств на балансе)[.!]?$/i,
    t => t('error.insufficientBalance'),
  ],
  [
    /^[a-z]:[\\/]? cannot be granted to the (?:Windows process sandbox|WSL virtual machine): (?:a drive root holds|it overlaps the app's own data)/i,
    t => t('settings.isolation.error.windowsDriveRoot'),
  ],
  [
    /^Не удалось подключить инструмент (?<tool>\S+)$/,
    (t, { tool }) => withDetail(t('chat.error.agentToolConnect'), tool),
  ],
  [
    /^Не удалось отключить инструмент (?<tool>\S+)$/,
    (t, { tool }) => withDetail(t('chat.error.agentToolDisconnect'), tool),
  ],
  [/^Управление компьютером не поддерживается на платформе /, t => t('error.desktopUnsupported')],
  [
    /^Не найдена папка со вспомогательными скриптами HostBridge/,
    t => t('error.desktopHelperMissing'),
  ],
  [
    /^(?:Нет файла \.tarn\/launch\.json |The task folder has no \.tarn\/launch\.json\.)/,
    t => t('server.error.configMissing'),
  ],
  [/^В \.tarn\/launch\.json нет сервера/, t => t('server.error.configNoServer')],
  [
    /^(?:\.tarn\/launch\.json (?:ведёт за пределы|leads outside)|cwd выходит за пределы)/,
    t => t('server.error.configOutside'),
  ],
  [
    /^\.tarn\/launch\.json: (?:не удалось прочитать|could not read|E[A-Z]+:)/,
    t => t('server.error.configUnreadable'),
  ],
  [/^\.tarn\/launch\.json: /, t => t('server.error.configInvalid')],
];

export function legacyRouterErrorText(t: Translator, message: string): string | null {
  return worded(ROUTER_WORDINGS, t, message);
}

export function legacyServiceErrorText(t: Translator, message: string): string | null {
  return worded(SERVICE_WORDINGS, t, message);
}

export function isAgentService(name: string): boolean {
  return /opencode/i.test(name);
}

export function withDetail(text: string, detail: string | undefined): string {
  return detail ? `${text.replace(/\.$/, '')}: ${detail}` : text;
}

function worded(wordings: readonly Wording[], t: Translator, message: string): string | null {
  for (const [pattern, text] of wordings) {
    const found = pattern.exec(message);
    if (found) return text(t, found.groups ?? {});
  }
  return null;
}
