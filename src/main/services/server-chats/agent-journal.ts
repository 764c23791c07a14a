import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { salvageRecords, salvageRows } from '../store/salvaged-records.ts';
import type { Store } from '../store/store.ts';
import { RemoteAgentBindings } from './agent-bindings.ts';
import {
  type CreateIntent,
  type Delivery,
  type ForkIntent,
  type InputCopy,
  JOURNAL_RECORDS,
  type ProjectLease,
  type RemoteBinding,
  type ResumeIntent,
  remoteBindingSchema,
  type WaitingPrompt,
} from './journal-records.ts';

const BINDINGS = 'remoteSessionBindings';
const BINDINGS_MAX = 100_000;
const QUARANTINE = 'remoteAgentJournalQuarantine';

/** In the order in which they are written. */
const KEYS = [
  'remoteProjectQueue',
  'remoteProjectLeases',
  'remoteInputCopies',
  BINDINGS,
  'remoteDeliveries',
  'remoteCreateIntents',
  'remoteResumeIntents',
  'remoteForkIntents',
  'remoteCloudActionScopes',
  'remoteDetachedChats',
  'remoteDeletesPending',
] as const;
export type JournalKey = (typeof KEYS)[number];

type Records = Iterable<[string, unknown]> & {
  readonly size: number;
  get(key: string): unknown;
};

interface WritableRecords<T> extends Records {
  set(key: string, value: T): unknown;
  delete(key: string): boolean;
}

/** The whole new content of a key, and what brings the journal itself to it. */
export interface JournalChange {
  readonly key: JournalKey;
  readonly snapshot: ReadonlyMap<string, unknown>;
  readonly apply?: () => void;
}

export interface Commitment {
  /** The chat whose record is written with the changes. */
  readonly bound?: { readonly chat: ChatRecord; readonly sessionId: string | null };
  /** A last write of the caller's, which lands with the others or not at all. */
  readonly finalize?: (() => void) | undefined;
}

/** The request to a server that has come to its end with the new binding. */
export interface CompletedIntent {
  readonly kind: 'create' | 'resume';
  readonly key: string;
  readonly finalize?: () => void;
}

/**
 * Remembers what servers were asked for, over restarts too: an intent is written before the request
 * goes out, and removed in the transaction that keeps its result. Whoever works with the chats may
 * change the maps directly and then `save`.
 */
export class RemoteAgentJournal {
  /** By chat, as all maps are that don't say otherwise. */
  readonly waitingPrompts = new Map<string, WaitingPrompt>();
  readonly projectLeases = new Map<string, ProjectLease>();
  readonly inputCopies = new Map<string, InputCopy>();
  readonly bindings = new RemoteAgentBindings();
  readonly delivery = new Map<string, Delivery>();
  /** By the digest of the settings. */
  readonly createIntents = new Map<string, CreateIntent>();
  readonly resumeIntents = new Map<string, ResumeIntent>();
  /** By chat and message. */
  readonly forkIntents = new Map<string, ForkIntent>();
  /** The task that the cloud charges an action to, by the action. */
  readonly cloudActions = new Map<string, string>();
  /** The server that was removed: its chats can only be read, and are never bound again. */
  readonly detached = new Map<string, string>();
  /** When the user deleted a chat whose server has not confirmed it yet. */
  readonly pendingDeletes = new Map<string, number>();
  /** The keys that could not be read whole. */
  readonly quarantined: readonly JournalKey[];

  readonly #store: Store;
  readonly #live: Readonly<Record<JournalKey, Records>>;
  readonly #saved = new Map<JournalKey, ReadonlyMap<string, unknown>>();

  constructor(store: Store) {
    this.#store = store;
    this.#live = {
      remoteProjectQueue: this.waitingPrompts,
      remoteProjectLeases: this.projectLeases,
      remoteInputCopies: this.inputCopies,
      remoteSessionBindings: this.bindings,
      remoteDeliveries: this.delivery,
      remoteCreateIntents: this.createIntents,
      remoteResumeIntents: this.resumeIntents,
      remoteForkIntents: this.forkIntents,
      remoteCloudActionScopes: this.cloudActions,
      remoteDetachedChats: this.detached,
      remoteDeletesPending: this.pendingDeletes,
    };
    this.quarantined = this.#load();
    if (this.quarantined.length > 0) this.#repair();
  }

  /** Saves a chat with its new binding, and ends the request that led to it. */
  bindChat(chat: ChatRecord, binding: RemoteBinding, completed?: CompletedIntent): void {
    const intents = completed?.kind === 'create' ? this.createIntents : this.resumeIntents;
    const intentsKey = completed?.kind === 'create' ? 'remoteCreateIntents' : 'remoteResumeIntents';
    this.commit(
      [
        this.stage(BINDINGS, this.bindings, chat.id, binding),
        ...(completed ? [this.stage(intentsKey, intents, completed.key)] : []),
      ],
      { bound: { chat, sessionId: binding.sessionId }, finalize: completed?.finalize },
    );
  }

  setInputCopy(chatId: string, copy?: InputCopy): void {
    this.commit([this.stage('remoteInputCopies', this.inputCopies, chatId, copy)]);
  }

  /** The new settings have taken effect: what was copied for them is theirs. */
  commitSettings(chat: ChatRecord, sessionId: string | null): void {
    const change = this.stage('remoteInputCopies', this.inputCopies, chat.id);
    this.commit([change], { bound: { chat, sessionId } });
  }

  setCloudAction(action: string, taskScopeId?: string): void {
    this.commit([this.stage('remoteCloudActionScopes', this.cloudActions, action, taskScopeId)]);
  }

  /** One entry set, or removed without a value, once the change is committed. */
  stage<T>(key: JournalKey, live: WritableRecords<T>, id: string, value?: T): JournalChange {
    const snapshot = new Map<string, unknown>(live);
    if (value === undefined) snapshot.delete(id);
    else snapshot.set(id, value);
    return {
      key,
      snapshot,
      apply() {
        if (value === undefined) live.delete(id);
        else live.set(id, value);
      },
    };
  }

  /** All of it lands, or nothing does and the journal stays as it was. */
  commit(changes: readonly JournalChange[], { bound, finalize }: Commitment = {}): void {
    this.#store.atomic(() => {
      if (bound) this.#store.putChat(bound.chat, bound.sessionId);
      for (const { key, snapshot } of changes) this.#write(key, snapshot);
      finalize?.();
    });
    for (const { key, snapshot, apply } of changes) {
      this.#saved.set(key, snapshot);
      apply?.();
    }
  }

  /** Writes what has changed since it was last written. */
  save(): void {
    const changed = KEYS.filter(key => this.#hasChanged(key));
    if (changed.length === 0) return;
    this.commit(changed.map(key => ({ key, snapshot: new Map(this.#live[key]) })));
  }

  #load(): JournalKey[] {
    return KEYS.filter(key => {
      if (key === BINDINGS) {
        const stored = this.#store.getSetting(key, []);
        const { records, isWhole } = salvageRows(stored, remoteBindingSchema, BINDINGS_MAX);
        for (const binding of records) this.bindings.set(binding.chatId, binding);
        return !isWhole;
      }
      const { schema, max } = JOURNAL_RECORDS[key];
      const stored = this.#store.getSetting(key, {});
      const { records, isWhole } = salvageRecords<unknown>(stored, schema, max);
      const live = this.#live[key] as Map<string, unknown>;
      for (const [id, record] of records) live.set(id, record);
      if (key === 'remoteForkIntents') this.#doubtForks();
      return !isWhole;
    });
  }

  /** Nobody knows whether the request of a fork got through before the application ended. */
  #doubtForks(): void {
    for (const [key, intent] of this.forkIntents) {
      if (intent.phase === 'forking') this.forkIntents.set(key, { ...intent, phase: 'unknown' });
    }
  }

  #repair(): void {
    const stored = KEYS.map(key => [key, this.#store.getSetting(key, null)]);
    this.#store.setSetting(QUARANTINE, Object.fromEntries(stored));
    if (this.quarantined.includes(BINDINGS)) this.#rebuildDirectBindings();
    this.save();
  }

  /**
   * The session of a chat stands beside its record too. That is enough where the engine is connected
   * directly; of an environment only its server knows the generation.
   */
  #rebuildDirectBindings(): void {
    for (const { id: chatId, settings } of this.#store.listChats()) {
      const target = executionTargetOf(settings);
      if (this.bindings.has(chatId) || this.detached.has(chatId)) continue;
      if (target.kind !== 'remote' || target.environmentId || target.projectId) continue;
      const { data: binding } = remoteBindingSchema.safeParse({
        chatId,
        connectionId: target.connectionId,
        sessionId: this.#store.sessionIdOf(chatId),
        directory: target.directory,
        environmentId: null,
        generation: 1,
      });
      if (binding) this.bindings.set(chatId, binding);
    }
  }

  #hasChanged(key: JournalKey): boolean {
    const saved = this.#saved.get(key);
    const live = this.#live[key];
    if (saved?.size !== live.size) return true;
    for (const [id, record] of live) if (saved.get(id) !== record) return true;
    return false;
  }

  #write(key: JournalKey, records: ReadonlyMap<string, unknown>): void {
    const value = key === BINDINGS ? [...records.values()] : Object.fromEntries(records);
    this.#store.setSetting(key, value);
  }
}
