/**
 * Which messages were, or were about to be, given to the outboxes of managed servers, and under which
 * request: it outlives the application, so that a repeat is recognised there.
 */
import { z } from 'zod';
import { controlRevisionSchema, outboxIdSchema } from '../../../../domain/servers/outbox.ts';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { salvageRecords, salvageRows } from '../../store/salvaged-records.ts';
import type { Store } from '../../store/store.ts';
import { withoutBodies } from './outbox-payload.ts';

const INTENTS = 'remoteOutboxIntents';
const ENVELOPES = 'remoteOutboxEnvelopes';
const CHATS = 'remoteOutboxChats';
const REVISIONS = 'remoteOutboxControlRevisions';
const CHATS_MAX = 1000;
/** Requests of earlier versions, which kept nothing else of them. */
const LEGACY_INTENT_LIMIT = 1000;

const envelopeSchema = z
  .strictObject({
    chatId: z.string(),
    connectionId: z.string(),
    payload: z.record(z.string(), z.unknown()).readonly(),
    environmentId: z.string().exactOptional(),
    createdAt: z.number().min(0).exactOptional(),
  })
  .readonly();
/** A message whose fate isn't known yet. */
export type Envelope = z.infer<typeof envelopeSchema>;

export class OutboxJournal {
  /** Request ids by the fingerprint of what they carry, as the envelopes are. */
  readonly intents: Map<string, string>;
  readonly envelopes: Map<string, Envelope>;
  readonly #store: Store;
  readonly #chats: Set<string>;
  readonly #revisions: Map<string, number>;

  /** What belongs to a chat that is `bound` no more is dropped. */
  constructor(store: Store, bound: (chatId: string) => boolean) {
    this.#store = store;
    this.intents = this.#records(INTENTS, outboxIdSchema);
    this.envelopes = this.#records(ENVELOPES, envelopeSchema);
    this.#revisions = this.#records(REVISIONS, controlRevisionSchema);
    this.#chats = new Set(
      this.#salvaged(CHATS, [], value => salvageRows(value, remoteIdSchema, CHATS_MAX)),
    );
    if (this.#tidy(bound)) this.save();
  }

  /** Intents and envelopes land together. */
  save(): void {
    this.#store.atomic(() => {
      this.#store.setSetting(INTENTS, Object.fromEntries(this.intents));
      this.#store.setSetting(ENVELOPES, Object.fromEntries(this.envelopes));
    });
  }

  /** Forgets the messages that are meant; tells whether there were any. */
  resolve(isMeant: (envelope: Envelope, requestId: string | undefined) => boolean): boolean {
    const found = [...this.envelopes].filter(([fingerprint, envelope]) =>
      isMeant(envelope, this.intents.get(fingerprint)),
    );
    for (const [fingerprint] of found) this.#drop(fingerprint);
    if (found.length > 0) this.save();
    return found.length > 0;
  }

  /** The chats whose outbox has something to do. */
  get chats(): ReadonlySet<string> {
    return this.#chats;
  }

  watch(chatId: string, isWatched: boolean): void {
    if (this.#chats.has(chatId) === isWatched) return;
    if (isWatched) this.#chats.add(chatId);
    else this.#chats.delete(chatId);
    this.#store.setSetting(CHATS, [...this.#chats]);
  }

  revision(chatId: string): number {
    return this.#revisions.get(chatId) ?? 0;
  }

  setRevision(chatId: string, revision: number | null): void {
    if (revision === null) this.#revisions.delete(chatId);
    else this.#revisions.set(chatId, revision);
    this.#store.setSetting(REVISIONS, Object.fromEntries(this.#revisions));
  }

  #drop(fingerprint: string): void {
    this.intents.delete(fingerprint);
    this.envelopes.delete(fingerprint);
  }

  #tidy(bound: (chatId: string) => boolean): boolean {
    let hasChanged = false;
    const legacy = [...this.intents.keys()].filter(key => !this.envelopes.has(key));
    for (const key of legacy.slice(0, -LEGACY_INTENT_LIMIT)) {
      this.intents.delete(key);
      hasChanged = true;
    }
    for (const [key, envelope] of this.envelopes) {
      const payload = withoutBodies(envelope.payload);
      if (!this.intents.has(key) || !bound(envelope.chatId)) this.#drop(key);
      else if (payload !== envelope.payload) this.envelopes.set(key, { ...envelope, payload });
      else continue;
      hasChanged = true;
    }
    return hasChanged;
  }

  #records<T>(key: string, schema: z.ZodType<T>): Map<string, T> {
    return this.#salvaged(key, {}, value =>
      salvageRecords(value, schema, Number.POSITIVE_INFINITY),
    );
  }

  /** A damaged value is put aside as it is. */
  #salvaged<T>(
    key: string,
    empty: unknown,
    salvage: (value: unknown) => { readonly records: T; readonly isWhole: boolean },
  ): T {
    const stored = this.#store.getSetting(key, empty);
    const { records, isWhole } = salvage(stored);
    if (!isWhole) this.#store.setSetting(`${key}Quarantine`, stored);
    return records;
  }
}
