/** Keeps the subagents of each chat in the store. Of several reads the last one counts. */
import type { SubagentRecord } from '../../domain/chats/chat-records.ts';
import { keepStreamedItems } from '../../domain/chats/message-history.ts';
import { portErrorMessage, VerdalError } from '../../domain/ports/port-errors.ts';
import type { AppStore } from '../app/app-store.ts';
import { withEntry } from '../app/record-changes.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { withStreamed } from './with-streamed.ts';

type Agent = Pick<AppPorts['agent'], 'subagents'>;

export class SubagentLists {
  readonly #store: AppStore;
  readonly #agent: Agent;
  /** For each read on its way, the subagents that were told of meanwhile. */
  readonly #loads = new Map<string, Set<string>>();

  constructor(store: AppStore, agent: Agent) {
    this.#store = store;
    this.#agent = agent;
  }

  async load(chatId: string, streamedBefore: Iterable<string>): Promise<void> {
    const streamed = new Set(streamedBefore);
    const isCurrent = () => this.#loads.get(chatId) === streamed;
    this.#loads.set(chatId, streamed);
    try {
      const read = await this.#agent.subagents(chatId);
      if (!Array.isArray(read)) throw new VerdalError('invalid-activity-response');
      if (!isCurrent()) return;
      this.#store.patch(({ subagents, subagentErrors }) => ({
        subagents: withEntry(
          subagents,
          chatId,
          keepStreamedItems<SubagentRecord>(read, subagents[chatId] ?? [], streamed),
        ),
        subagentErrors: withEntry(subagentErrors, chatId, null),
      }));
    } catch (error) {
      if (!isCurrent()) return;
      this.#store.patch(({ subagentErrors }) => ({
        subagentErrors: withEntry(subagentErrors, chatId, portErrorMessage(error)),
      }));
    } finally {
      if (isCurrent()) this.#loads.delete(chatId);
    }
  }

  update(chatId: string, subagent: SubagentRecord): void {
    this.#loads.get(chatId)?.add(subagent.id);
    this.#store.patch(({ subagents }) => ({
      subagents: withEntry(subagents, chatId, withStreamed(subagents[chatId] ?? [], subagent)),
    }));
  }

  remove(chatId: string): void {
    this.#loads.delete(chatId);
  }

  dispose(): void {
    this.#loads.clear();
  }
}
