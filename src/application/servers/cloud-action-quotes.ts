/**
 * A copy of a chat in the managed cloud is new work that costs money: its price comes first, and the
 * copy is made once the user agrees to it. Elsewhere it is made at once.
 */
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { CloudQuote } from '../../domain/servers/cloud-records.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { chatTarget, runsLocally } from '../tasks/task-places.ts';
import type { ServersController } from './servers-controller.ts';

export interface CloudAction {
  readonly chatId: string;
  readonly action: 'fork' | 'duplicate';
  /** Where a fork ends; without it the whole conversation is copied. */
  readonly messageId?: string | undefined;
}

export interface PendingCloudAction extends CloudAction {
  readonly quote: CloudQuote;
}

interface Progress {
  approved: boolean;
  confirming: Promise<boolean> | null;
  renewing: Promise<PendingCloudAction> | null;
}

interface CloudActionDeps extends Pick<ControllerDeps, 'store'> {
  readonly servers: Pick<ServersController, 'quoteCloudAction' | 'approveCloudQuote'>;
  /** Answers whether the new chat was made. */
  run(action: CloudAction): Promise<boolean>;
}

export class CloudActionQuotes {
  readonly #core: CloudActionDeps;
  /** Of the actions that can still be confirmed. One that its dialog drops is forgotten with it. */
  readonly #pending = new WeakMap<PendingCloudAction, Progress>();

  constructor(core: CloudActionDeps) {
    this.#core = core;
  }

  /** Null when there was nothing to agree to: the action has run. */
  async prepare(
    chatId: string,
    action: CloudAction['action'],
    messageId?: string,
  ): Promise<PendingCloudAction | null> {
    const asked: CloudAction = { chatId, action, messageId };
    const quote = await this.#quote(asked);
    if (quote) return this.#hold({ ...asked, quote });
    await this.#core.run(asked);
    return null;
  }

  /** False when the price holds no more, or when no chat was made. */
  async confirm(pending: PendingCloudAction): Promise<boolean> {
    const progress = this.#pending.get(pending);
    if (!progress || progress.renewing || isExpired(pending.quote)) return false;
    progress.confirming ??= this.#complete(pending, progress).finally(() => {
      progress.confirming = null;
    });
    return progress.confirming;
  }

  /** Asks for the price anew once it has expired. */
  async renew(pending: PendingCloudAction): Promise<PendingCloudAction> {
    const progress = this.#pending.get(pending);
    if (!progress || progress.confirming || !isExpired(pending.quote)) throw notRenewed();
    progress.renewing ??= this.#replace(pending).finally(() => {
      progress.renewing = null;
    });
    return progress.renewing;
  }

  async #quote({ chatId, action, messageId }: CloudAction): Promise<CloudQuote | null> {
    const { store, servers } = this.#core;
    if (runsLocally(chatTarget(store.get().chats, chatId))) return null;
    return servers.quoteCloudAction(chatId, action, messageId);
  }

  #hold(pending: PendingCloudAction): PendingCloudAction {
    this.#pending.set(pending, { approved: false, confirming: null, renewing: null });
    return pending;
  }

  /** What was agreed to once stays so when the action is tried again. */
  async #complete(pending: PendingCloudAction, progress: Progress): Promise<boolean> {
    if (!progress.approved) await this.#core.servers.approveCloudQuote(pending.quote.ref);
    progress.approved = true;
    const isMade = await this.#core.run(pending);
    if (isMade) this.#pending.delete(pending);
    return isMade;
  }

  async #replace(pending: PendingCloudAction): Promise<PendingCloudAction> {
    const quote = await this.#quote(pending);
    const isSameWork = quote?.taskScopeId === pending.quote.taskScopeId;
    if (!quote || !isSameWork || isExpired(quote)) throw notRenewed();
    this.#pending.delete(pending);
    return this.#hold({ ...pending, quote });
  }
}

export function isExpired({ expiresAt }: CloudQuote): boolean {
  return expiresAt <= Date.now();
}

function notRenewed(): VerdalError {
  return new VerdalError('remote-cloud-quote-renew-failed');
}
