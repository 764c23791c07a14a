/**
 * Keeps what the user sends to managed servers until these have it. Words that the end of the
 * application cut off stand in their chat at the next start, from where the user can send them again.
 */
import { z } from 'zod';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { newQueueId } from '../../chats/queue/queue-state.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import { PROMPT_PARTS_MAX, STOPPED_BEFORE } from '../journal-records.ts';
import { newMessageId } from './give-to-engine.ts';

const PREFIX = 'serverMessageOnItsWay:';

const sentSchema = z.object({ chatId: z.string(), text: z.string(), createdAt: z.number() });
type SentText = z.infer<typeof sentSchema>;

export interface SentWordServices {
  readonly store: Pick<
    Store,
    'atomic' | 'getSetting' | 'setSetting' | 'deleteSetting' | 'settingKeys'
  >;
  readonly state: Pick<RemoteAgentJournal, 'bindings' | 'waitingPrompts' | 'save'>;
  /** Whether the service has ended. */
  closed(): boolean;
  log(line: string): void;
}

export class SentWords {
  readonly #services: SentWordServices;

  constructor(services: SentWordServices) {
    this.#services = services;
    this.#takeUp();
  }

  /** As `send` ends. Whoever hears of a failure has the words back, unless the windows are gone. */
  async keep<T>(chatId: string, text: string, send: () => Promise<T>): Promise<T> {
    const { store, state, closed } = this.#services;
    const { environmentId = null } = state.bindings.get(chatId) ?? {};
    if (environmentId === null || text.trim() === '') return send();
    const createdAt = Date.now();
    const key = PREFIX + newQueueId(createdAt);
    store.setSetting(key, { chatId, text, createdAt } satisfies SentText);
    try {
      const sent = await send();
      this.#drop(key, chatId);
      return sent;
    } catch (error) {
      if (!closed()) this.#drop(key);
      throw error;
    }
  }

  /** A copy that is left over does no harm; a message that is taken for lost would be repeated. */
  #drop(key: string, sentTo?: string): void {
    const { store, state, log } = this.#services;
    try {
      store.deleteSetting(key);
      if (sentTo !== undefined && state.waitingPrompts.delete(sentTo)) state.save();
    } catch (error) {
      log(`remote: the copy of a sent message was not deleted: ${messageOf(error)}`);
    }
  }

  /** What an earlier run has left. */
  #takeUp(): void {
    const { store, state } = this.#services;
    const keys = store.settingKeys(PREFIX);
    if (keys.length === 0) return;
    store.atomic(() => {
      for (const key of keys) {
        const { data } = sentSchema.safeParse(store.getSetting(key, null));
        if (data && state.bindings.has(data.chatId)) this.#show(data);
        store.deleteSetting(key);
      }
      state.save();
    });
  }

  #show({ chatId, text, createdAt }: SentText): void {
    const { waitingPrompts } = this.#services.state;
    const { messageId = newMessageId(), parts = [] } = waitingPrompts.get(chatId) ?? {};
    waitingPrompts.set(chatId, {
      messageId,
      parts: [...parts, { type: 'text' as const, text }].slice(-PROMPT_PARTS_MAX),
      createdAt,
      failed: STOPPED_BEFORE,
    });
  }
}
