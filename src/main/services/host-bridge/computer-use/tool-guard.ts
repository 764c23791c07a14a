/**
 * Every step of an agent on the desktop passes here: what it would touch is found and judged, the user
 * is asked, and then everything is looked at again, for the answer may have taken minutes.
 */
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { ApprovalResult, HostAction } from '../../agent/permissions/external-actions.ts';
import {
  appOf,
  type HostActionResult,
  type HostApp,
  type HostBackend,
  type ScreenState,
  type ScreenWindow,
  type StopCheck,
} from '../backends/host-backend.ts';
import {
  type AccessNeed,
  accessWarning,
  allows,
  grantOf,
  type Judgement,
  type PolicyLanguage,
  refusal,
  verdictFor,
} from './access-policy.ts';
import { type ActionArguments, type ActionContext, describeAction } from './describe-action.ts';
import type { DesktopLock } from './desktop-lock.ts';
import { closedAt, windowAt } from './screen-judgement.ts';

const CANCELLED = 'Запрос отменён';
const STOPPED = 'Управление остановлено';
const WHOLE_SCREEN = { ru: 'весь экран · просмотр', en: 'whole screen · viewing' };
export const UNKNOWN_SCREEN =
  'Не удалось определить окна на экране, поэтому действие не выполняется: проверить приложение под ним нельзя';
const NOTHING_THERE = 'Под точкой нет окна приложения';
const NOTHING_IN_FRONT =
  'Не удалось определить активное приложение: активируйте окно (focus_window)';

export type ApproveAction = (
  toolSession: string,
  action: HostAction,
  signal: AbortSignal,
) => Promise<ApprovalResult>;

export interface GuardContext {
  readonly toolSession: string;
  readonly backend: HostBackend;
  readonly approve: ApproveAction;
  /** Whether the session's token still counts. */
  readonly authorized: () => boolean;
  readonly judgement: () => Promise<Judgement>;
  readonly language: () => PolicyLanguage;
  readonly lock: DesktopLock;
  readonly log: (line: string) => void;
}

/** What an action touches. */
export interface ActionTarget {
  /** Null for the whole screen. */
  readonly app: HostApp | null;
  readonly context: ActionContext;
  /** Finds it again; a text says why that is impossible. */
  readonly recheck?: () => Promise<HostApp | string>;
}

/** A text is why nothing can be done. */
export type FindTarget = () => Promise<ActionTarget | string>;

export interface GuardedAction {
  readonly kind: string;
  readonly need: AccessNeed;
  readonly args: ActionArguments;
  readonly signal: AbortSignal;
  readonly target: FindTarget;
  readonly run: (app: HostApp | null) => Promise<HostActionResult>;
}

interface FoundApp {
  readonly app: HostApp;
  readonly window: ScreenWindow | undefined;
  readonly judgement: Judgement;
}

export interface JudgedScreen {
  readonly state: ScreenState;
  readonly judgement: Judgement;
}

export class ToolGuard {
  readonly #context: GuardContext;

  constructor(context: GuardContext) {
    this.#context = context;
  }

  async guarded(action: GuardedAction): Promise<CallToolResult> {
    const { lock, authorized, log, toolSession } = this.#context;
    const { kind, signal } = action;
    const { generation } = lock;
    const isOver = () => !authorized() || signal.aborted || lock.generation !== generation;
    if (isOver()) return failed(CANCELLED);
    let target: ActionTarget | string;
    try {
      target = await action.target();
    } catch (error) {
      return failed(`Не удалось определить окно для действия: ${messageOf(error)}`);
    }
    if (typeof target === 'string') return failed(target);
    const refused = await this.#refusalOf(target.app, action);
    if (refused !== null) return failed(refused);

    const approval = await this.#ask(action, target);
    if (typeof approval === 'string') return failed(approval);
    if (isOver()) return failed(CANCELLED);
    const busy = await lock.acquire(approval.holder ?? toolSession);
    if (busy !== null) return failed(busy);
    try {
      const changed = await changeOf(target);
      if (changed !== null) return failed(changed);
      if (isOver()) return failed(CANCELLED);
      log(`host-bridge: ${kind} allowed (chat ${toolSession})`);
      return await this.#run(action, target.app);
    } finally {
      lock.touch();
    }
  }

  /** Null where the windows can't be told: then nothing may be touched. */
  async screen(): Promise<JudgedScreen | null> {
    const { backend, judgement } = this.#context;
    // First what is on the screen: a window of ours that opens later isn't in the list.
    const state = await backend.screenState().catch(() => null);
    return state && { state, judgement: await judgement() };
  }

  /** What the user is told of the application. */
  describeApp(app: HostApp, judgement: Judgement): ActionContext {
    const { warning } = verdictFor(app, judgement);
    const { language } = this.#context;
    return { app: app.name, ...(warning && { warning: accessWarning(warning, language()) }) };
  }

  pointerTarget(x: number, y: number): FindTarget {
    const find = async () => {
      const screen = await this.screen();
      if (!screen) return UNKNOWN_SCREEN;
      const { state, judgement } = screen;
      const closed = closedAt(state, x, y, judgement);
      if (closed) {
        return refusal(closed, verdictFor(closed, judgement), this.#context.language());
      }
      const window = windowAt(state, x, y);
      const app = window ? appOf(window) : state.frontmost;
      return app ? { app, window, judgement } : NOTHING_THERE;
    };
    return this.#checkedTwice(find);
  }

  /** The application that keys go to. */
  readonly keyboardTarget: FindTarget = () =>
    this.#checkedTwice(async () => {
      const screen = await this.screen();
      if (!screen) return UNKNOWN_SCREEN;
      const { frontmost: app, windows } = screen.state;
      const window = windows.find(({ foreground, pid }) => foreground && pid === app?.pid);
      return app ? { app, window, judgement: screen.judgement } : NOTHING_IN_FRONT;
    })();

  /** For keys that take long: made when the call begins, asked between their pieces. */
  stillIn(signal: AbortSignal): (app: HostApp | null) => StopCheck {
    const { lock, authorized } = this.#context;
    const { generation } = lock;
    const isStopped = () => signal.aborted || lock.generation !== generation || !authorized();
    return app => async () => {
      if (isStopped()) return STOPPED;
      const target = await this.keyboardTarget();
      if (isStopped()) return STOPPED;
      if (typeof target === 'string') return target;
      if (target.app?.pid === app?.pid) return null;
      return `Активное окно сменилось на «${target.app?.name}»: ввод остановлен`;
    };
  }

  /** Who answers a card does that in our window, which then stands where the other one was. */
  #checkedTwice(find: () => Promise<FoundApp | string>): FindTarget {
    return async () => {
      const found = await find();
      if (typeof found === 'string') return found;
      const { app, window, judgement } = found;
      return {
        app,
        context: this.describeApp(app, judgement),
        recheck: async () => {
          let again = await find();
          if (window && typeof again !== 'string' && isOurs(again)) {
            await this.#context.backend.focusWindow({ window });
            again = await find();
          }
          return typeof again === 'string' ? again : again.app;
        },
      };
    };
  }

  async #refusalOf(app: HostApp | null, { kind, need }: GuardedAction): Promise<string | null> {
    const { judgement, language, log } = this.#context;
    if (!app) return null;
    const verdict = verdictFor(app, await judgement());
    if (allows(verdict.access, need)) return null;
    const { category, access } = verdict;
    log(`host-bridge: ${kind} refused in ${app.name} (${category}, ${access})`);
    return refusal(app, verdict, language());
  }

  /** A text is why there is no leave. */
  async #ask(
    { kind, need, args, signal }: GuardedAction,
    { app, context }: ActionTarget,
  ): Promise<ApprovalResult | string> {
    const { approve, log, toolSession } = this.#context;
    const details = JSON.stringify(args, null, 2);
    const summary = describeAction(kind, args, context);
    const grant = (language: PolicyLanguage) =>
      app ? grantOf(app, need, language) : WHOLE_SCREEN[language];
    let approval: ApprovalResult;
    try {
      approval = await approve(
        toolSession,
        {
          kind,
          summary: summary.ru,
          detail: context.warning ? `⚠ ${context.warning}\n\n${details}` : details,
          args,
          ...(app && { app: app.name }),
          grant: grant('ru'),
          inEnglish: { summary: summary.en, grant: grant('en') },
        },
        signal,
      );
    } catch (error) {
      log(`host-bridge: approve failed for ${kind} (chat ${toolSession}): ${messageOf(error)}`);
      return 'Не удалось запросить разрешение пользователя';
    }
    if (approval.decision === 'allow') return approval;
    log(`host-bridge: ${kind} denied (chat ${toolSession})`);
    return `Действие отклонено пользователем${approval.note ? `: ${approval.note}` : ''}`;
  }

  async #run({ kind, run }: GuardedAction, app: HostApp | null): Promise<CallToolResult> {
    try {
      const result = await run(app);
      return result.ok ? succeeded(result) : failed(result.error || 'Действие не выполнено');
    } catch (error) {
      const message = messageOf(error);
      this.#context.log(`host-bridge: ${kind} threw: ${message}`);
      return failed(`Ошибка выполнения действия: ${message}`);
    }
  }
}

function isOurs({ app, judgement }: FoundApp): boolean {
  return judgement.self.includes(app.pid);
}

/** Why the action would hit something else than what the user has allowed. */
async function changeOf({ app, recheck }: ActionTarget): Promise<string | null> {
  if (!recheck) return null;
  const now = await recheck().catch(() => null);
  if (typeof now === 'string') return now;
  if (now && now.pid === app?.pid) return null;
  return `Окно под точкой сменилось (теперь «${now?.name ?? 'неизвестно'}»): сделайте новый снимок и повторите`;
}

function succeeded({ text, image }: HostActionResult & { ok: true }): CallToolResult {
  const picture = image && {
    type: 'image' as const,
    data: Buffer.from(image).toString('base64'),
    mimeType: 'image/png',
  };
  return { content: [...(picture ? [picture] : []), { type: 'text', text: text || 'OK' }] };
}

export function failed(text: string): CallToolResult {
  return { isError: true, content: [{ type: 'text', text }] };
}
