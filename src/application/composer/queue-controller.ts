/** Changes the messages that wait in a chat's queue. Each change shows before the host has it. */
import {
  EMPTY_QUEUE,
  type MessageQueue,
  moveQueuedItem,
  type QueuedMessage,
} from '../../domain/chats/message-queue.ts';
import { isOutcomeUnknown, portErrorCode, VerdalError } from '../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { withEntry } from '../app/record-changes.ts';

/** With its receipt a removal can be undone for a while. */
export interface QueueRemoval {
  readonly receipt?: string;
}

export type RestoreOutcome = 'done' | 'unavailable' | 'retry';

type QueueDeps = Pick<ControllerDeps, 'store' | 'optimistic' | 'ports' | 'toasts'>;
type Items = readonly QueuedMessage[];
type ItemsChange = (items: Items) => Items;

const UPGRADE_REQUIRED = 'queue-removal-upgrade-required';

export class QueueController {
  readonly #deps: QueueDeps;
  #changes = 0;
  #restoreFailure: { readonly receipt: string; readonly toastId: number | undefined } | undefined;
  #disposed = false;

  constructor(deps: QueueDeps) {
    this.#deps = deps;
  }

  get #agent() {
    return this.#deps.ports.agent;
  }

  queueOf(chatId: string | null): MessageQueue {
    return (chatId !== null && this.#deps.store.get().queues[chatId]) || EMPTY_QUEUE;
  }

  /** Stops the running turn for this message; the others go on waiting. */
  async sendQueuedNow(chatId: string, id: string): Promise<void> {
    await this.#attempt(chatId, null, () => this.#agent.sendQueuedNow(chatId, id));
  }

  async editQueued(chatId: string, id: string, text: string): Promise<void> {
    await this.#attempt(chatId, changeItem(id, { text }), () =>
      this.#agent.editQueued(chatId, id, text),
    );
  }

  /** The host doesn't send a message while it is held. */
  holdQueued(chatId: string, id: string, held: boolean): Promise<boolean> {
    return this.#attempt(chatId, changeItem(id, { held }), () =>
      this.#agent.holdQueued(chatId, id, held),
    );
  }

  /** Saves the text, if there is a new one, and only then lets the message go. */
  finishQueuedEdit(chatId: string, id: string, text?: string): Promise<boolean> {
    const finished = changeItem(id, { held: false, ...(text !== undefined && { text }) });
    return this.#attempt(chatId, finished, async () => {
      if (text !== undefined) await this.#agent.editQueued(chatId, id, text);
      await this.#agent.holdQueued(chatId, id, false);
    });
  }

  async removeQueued(chatId: string, id: string): Promise<QueueRemoval | false> {
    try {
      const receipt = await this.#run(
        chatId,
        items => items.filter(item => item.id !== id),
        () => this.#agent.removeQueued(chatId, id),
      );
      return receipt ? { receipt } : {};
    } catch (error) {
      this.#deps.toasts.report(error);
      if (isOutcomeUnknown(error)) await this.#reload(chatId);
      return false;
    }
  }

  async restoreQueued(chatId: string, id: string, receipt?: string): Promise<RestoreOutcome> {
    if (!receipt) return this.#cannotRestore();
    const restore = async () => {
      this.#throwIfDisposed();
      await this.#agent.undoQueuedRemoval(chatId, id, receipt);
    };
    try {
      await this.#run(chatId, null, restore, `restore:${receipt}`);
    } catch (error) {
      return this.#restoreFailed(chatId, receipt, error);
    }
    if (this.#restoreFailure?.receipt === receipt) {
      this.#deps.toasts.clear(this.#restoreFailure.toastId);
      this.#restoreFailure = undefined;
    }
    return 'done';
  }

  async moveQueued(chatId: string, id: string, index: number): Promise<void> {
    await this.#attempt(
      chatId,
      items => moveQueuedItem(items, id, index),
      () => this.#agent.moveQueued(chatId, id, index),
    );
  }

  async clearQueue(chatId: string): Promise<void> {
    await this.#attempt(
      chatId,
      () => [],
      () => this.#agent.clearQueue(chatId),
    );
  }

  async resumeQueue(chatId: string): Promise<void> {
    await this.#attempt(chatId, null, () => this.#agent.resumeQueue(chatId));
  }

  dispose(): void {
    this.#disposed = true;
  }

  /** Answers whether the host took the change, and says so if not. */
  #attempt(
    chatId: string,
    change: ItemsChange | null,
    call: () => Promise<unknown>,
  ): Promise<boolean> {
    const taken = this.#run(chatId, change, call).then(() => true);
    return this.#deps.toasts.guarded(taken, false);
  }

  /** The calls of one queue go one after the other; only those of the same `intent` are joined. */
  #run<Result>(
    chatId: string,
    change: ItemsChange | null,
    call: () => Promise<Result>,
    intent = `change:${++this.#changes}`,
  ): Promise<Result> {
    return this.#deps.optimistic.run(
      `queue:${chatId}`,
      {
        select: state => state.queues,
        change: queues => {
          if (!change) return {};
          const queue = queues[chatId] ?? EMPTY_QUEUE;
          return { queues: withEntry(queues, chatId, { ...queue, items: change(queue.items) }) };
        },
      },
      call,
      intent,
    );
  }

  async #restoreFailed(chatId: string, receipt: string, error: unknown): Promise<RestoreOutcome> {
    const code = portErrorCode(error);
    if (code === 'unknown-port-method' || code === UPGRADE_REQUIRED) return this.#cannotRestore();
    this.#restoreFailure = { receipt, toastId: this.#deps.toasts.report(error) };
    if (isOutcomeUnknown(error)) await this.#reload(chatId);
    return code === 'queue-removal-expired' ? 'unavailable' : 'retry';
  }

  #cannotRestore(): RestoreOutcome {
    this.#deps.toasts.report(new VerdalError(UPGRADE_REQUIRED));
    return 'unavailable';
  }

  /** Asks the host what became of a change that it may or may not have made. */
  async #reload(chatId: string): Promise<void> {
    const { store } = this.#deps;
    const reload = async () => {
      const known = store.getAuthoritative().queues[chatId];
      const queue = (await this.#agent.queues())?.[chatId] ?? EMPTY_QUEUE;
      this.#throwIfDisposed();
      // What an event has told meanwhile is newer than the answer.
      store.patch(({ queues }) =>
        queues[chatId] === known ? { queues: withEntry(queues, chatId, queue) } : {},
      );
    };
    await this.#run(chatId, null, reload, 'reconcile-removal').catch((error: unknown) =>
      console.warn('the queue could not be read again', error),
    );
  }

  #throwIfDisposed(): void {
    if (this.#disposed) throw new VerdalError('operation-cancelled');
  }
}

function changeItem(id: string, change: Partial<QueuedMessage>): ItemsChange {
  return items => items.map(item => (item.id === id ? { ...item, ...change } : item));
}
