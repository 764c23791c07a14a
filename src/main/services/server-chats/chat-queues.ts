/**
 * The messages that wait for the agents of managed servers. Their queues are on the servers, which send
 * the next message themselves, also while this computer is off.
 */
import { isListed } from '../../../domain/chats/chat-rules.ts';
import { sendableMessage } from '../../../domain/chats/message-limits.ts';
import type { MessageQueue, QueuedMessage } from '../../../domain/chats/message-queue.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { Limiter } from '../../../shared/limiter.ts';
import type { MessageFile } from '../chats/execution/agent-port.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';
import type { RemoteAgentLifecycle } from './lifecycle/remote-agent-lifecycle.ts';
import type { ManagedOutbox } from './outbox/managed-outbox.ts';
import type { RemotePromptConfig } from './prompt/remote-prompt-config.ts';
import { dropOpenSummary } from './sending/drop-open-summary.ts';
import type { SentWords } from './sending/sent-words.ts';

const QUEUE_REFRESH_CONCURRENCY = 4;

export interface ChatQueueServices {
  readonly state: Pick<RemoteAgentJournal, 'bindings'>;
  readonly connections: Pick<RemoteConnections, 'get'>;
  readonly authority: RemoteAgentAuthority;
  readonly prompts: Pick<RemotePromptConfig, 'managed' | 'selectedModelId'>;
  readonly lifecycle: Pick<RemoteAgentLifecycle, 'resumeEnvironment'>;
  readonly observation: { watch(chatId: string): void };
  readonly outbox: Pick<
    ManagedOutbox,
    | 'chatIds'
    | 'all'
    | 'refresh'
    | 'enqueue'
    | 'edit'
    | 'remove'
    | 'undoRemoval'
    | 'clear'
    | 'pause'
    | 'reserveControl'
  >;
  readonly words: Pick<SentWords, 'keep'>;
  closed(): boolean;
  /** Runs when the earlier operations of the chat have ended. */
  ordered<T>(chatId: string, operation: () => Promise<T>): Promise<T>;
  log(line: string): void;
}

export class ServerChatQueues {
  readonly #services: ChatQueueServices;

  constructor(services: ChatQueueServices) {
    this.#services = services;
  }

  /** By chat, as they were last seen: what has changed since follows as an event. */
  all(): Readonly<Record<string, MessageQueue>> {
    const { outbox, closed } = this.#services;
    const readers = new Limiter(QUEUE_REFRESH_CONCURRENCY);
    const read = async (chatId: string) => {
      if (!closed() && this.#isReachable(chatId)) await outbox.refresh(chatId);
    };
    void Promise.allSettled(outbox.chatIds().map(chatId => readers.run(() => read(chatId))));
    return outbox.all();
  }

  async enqueue(
    chatId: string,
    text: string,
    files: readonly MessageFile[],
  ): Promise<QueuedMessage> {
    if (!sendableMessage(text, files.length)) throw new VerdalError('invalid-remote-message');
    const { authority, lifecycle, observation, outbox, prompts, ordered, words } = this.#services;
    const epoch = authority.epoch(chatId);
    const queue = async () => {
      authority.assertEpoch(chatId, epoch);
      this.#assertActive(chatId);
      await lifecycle.resumeEnvironment(chatId);
      authority.assertEpoch(chatId, epoch);
      const modelId = prompts.selectedModelId(authority.chat(chatId).settings);
      const options = await prompts.managed(chatId, text);
      authority.assertEpoch(chatId, epoch);
      const message = await outbox.enqueue(chatId, text, files, modelId, options);
      observation.watch(chatId);
      return message;
    };
    return words.keep(chatId, text, () => ordered(chatId, queue));
  }

  async edit(chatId: string, messageId: string, text: string): Promise<void> {
    const { agentParts = [] } = await this.#services.prompts.managed(chatId, text);
    await this.#services.outbox.edit(chatId, messageId, { text, agentParts });
  }

  hold(chatId: string, messageId: string, held: boolean): Promise<void> {
    return this.#services.outbox.edit(chatId, messageId, { held });
  }

  /** Gives what brings the message back, for a while. */
  remove(chatId: string, messageId: string): Promise<string | undefined> {
    return this.#services.outbox.remove(chatId, messageId);
  }

  undoRemoval(chatId: string, messageId: string, receipt: string): Promise<void> {
    return this.#services.outbox.undoRemoval(chatId, messageId, receipt);
  }

  move(chatId: string, messageId: string, index: number): Promise<void> {
    return this.#services.outbox.edit(chatId, messageId, { index });
  }

  async sendNow(chatId: string, messageId: string): Promise<void> {
    const order = await this.#beforeNext(chatId);
    await this.#services.outbox.edit(chatId, messageId, { sendNow: true }, order);
  }

  clear(chatId: string): Promise<void> {
    return this.#services.outbox.clear(chatId);
  }

  async resume(chatId: string): Promise<void> {
    const order = await this.#beforeNext(chatId);
    await this.#services.outbox.pause(chatId, false, order);
  }

  /** Gives the order of what the user wants now: a stop that comes meanwhile is the later one. */
  async #beforeNext(chatId: string): Promise<number> {
    const { outbox, ordered } = this.#services;
    const order = outbox.reserveControl(chatId);
    // An earlier stop may still be under way.
    await ordered(chatId, () => dropOpenSummary(this.#services, chatId));
    return order;
  }

  #assertActive(chatId: string): void {
    if (isListed(this.#services.authority.chat(chatId))) return;
    throw new VerdalError('remote-chat-not-active');
  }

  #isReachable(chatId: string): boolean {
    const { state, connections } = this.#services;
    const binding = state.bindings.get(chatId);
    return binding !== undefined && connections.get(binding.connectionId).status === 'connected';
  }
}
