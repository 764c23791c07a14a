/**
 * This computer's side of the queues that managed servers keep for their chats. The server gives the
 * messages to the agent, also while no computer of the user's is there.
 */
import { randomBytes } from 'node:crypto';
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import { MESSAGE_TEXT_MAX } from '../../../../domain/chats/message-limits.ts';
import type { MessageQueue, QueuedMessage } from '../../../../domain/chats/message-queue.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  isLiveItem,
  type NextWork,
  nextWorkOf,
  type Outbox,
  type OutboxItem,
  outboxIdSchema,
  outboxItemSchema,
  outboxSchema,
  queuedMessageOf,
  queueOf,
} from '../../../../domain/servers/outbox.ts';
import {
  sameRemoteSessionBinding,
  serverModelFor,
} from '../../../../domain/servers/server-tasks.ts';
import { MESSAGE_ATTACHMENTS_MAX } from '../../../../shared/attachments.ts';
import { canonicalJson } from '../../../../shared/canonical-json.ts';
import { digestOf } from '../../../../shared/node/digest.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { PromptAttachment } from '../../agent/prompt/prompt-parts.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteBinding } from '../journal-records.ts';
import type { OutboxPromptOptions } from '../prompt/prompt-options.ts';
import { OutboxJournal } from './outbox-journal.ts';
import { outboxFileParts, type Payload, withoutBodies } from './outbox-payload.ts';

const CANCELLED = 'remote-outbox-operation-cancelled';
const CHAT_INTENT_LIMIT = 100;
const REQUEST_BYTES = 16;
/** No request is under way for so long: what the server doesn't know by then never reached it. */
const LOST_MS = 10 * 60_000;

type QueueUpdate = Extract<AgentEvent, { readonly type: 'queue.updated' }>;

/** What can be changed of a message that waits. */
export type QueuedPatch =
  | { readonly text: string; readonly agentParts: readonly unknown[] }
  | { readonly held: boolean }
  | { readonly index: number }
  | { readonly sendNow: true };

interface Scope {
  readonly chatId: string;
  readonly binding: RemoteBinding;
  readonly route: string;
  /** Fails once something has overtaken the operation. */
  readonly check: () => void;
}

export class ManagedOutbox {
  readonly #connections: Pick<RemoteConnections, 'requestControl' | 'models'>;
  readonly #bindingOf: (chatId: string) => RemoteBinding;
  readonly #emit: (event: QueueUpdate) => void;
  readonly #journal: OutboxJournal;
  /** As the windows know them. */
  readonly #published = new Map<string, MessageQueue>();
  readonly #reads = new Map<string, { binding: RemoteBinding; queue: Promise<MessageQueue> }>();
  readonly #nextWork = new Map<string, NextWork>();
  readonly #changes = new Map<string, number>();
  readonly #controlOrders = new Map<string, number>();
  /** The requests of messages that are on their way. */
  readonly #sending = new Set<string>();
  readonly #servers = new OperationEpochs(CANCELLED);
  readonly #chats = new OperationEpochs(CANCELLED);
  #isClosed = false;

  constructor(
    store: Store,
    connections: Pick<RemoteConnections, 'requestControl' | 'models'>,
    bindingOf: (chatId: string) => RemoteBinding,
    emit: (event: QueueUpdate) => void,
  ) {
    this.#connections = connections;
    this.#bindingOf = bindingOf;
    this.#emit = emit;
    this.#journal = new OutboxJournal(store, chatId => this.#boundTo(chatId) !== null);
  }

  /** The chats whose outbox has something to do. */
  chatIds(): readonly string[] {
    const unresolved = [...this.#journal.envelopes.values()].filter(
      ({ chatId, connectionId, payload }) => {
        const binding = this.#boundTo(chatId);
        return binding?.connectionId === connectionId && binding.sessionId === payload.sessionId;
      },
    );
    return [...new Set([...this.#journal.chats, ...unresolved.map(({ chatId }) => chatId)])];
  }

  /** The queues as they were last read. */
  all(): Readonly<Record<string, MessageQueue>> {
    return Object.fromEntries(this.#published);
  }

  async refresh(chatId: string): Promise<MessageQueue> {
    const scope = this.#scope(chatId);
    const running = this.#reads.get(chatId);
    if (running && sameRemoteSessionBinding(running.binding, scope.binding)) return running.queue;
    const read = { binding: scope.binding, queue: this.#readQueue(scope) };
    this.#reads.set(chatId, read);
    try {
      return await read.queue;
    } finally {
      if (this.#reads.get(chatId) === read) this.#reads.delete(chatId);
    }
  }

  /** What the server will do next, by all that this computer has told it until now. */
  async nextWork(chatId: string): Promise<NextWork> {
    // A read that is under way may have missed the last change.
    await this.#reads.get(chatId)?.queue.catch(() => {});
    await this.refresh(chatId);
    return this.#nextWork.get(chatId) ?? 'none';
  }

  /** Grows with every change of the outbox from here. */
  changes(chatId: string): number {
    return this.#changes.get(chatId) ?? 0;
  }

  /** The same message, given again after a failure, is recognised by the server. */
  async enqueue(
    chatId: string,
    text: string,
    attachments: readonly PromptAttachment[],
    modelId: string,
    options: OutboxPromptOptions,
  ): Promise<QueuedMessage> {
    const scope = this.#scope(chatId);
    const { binding, check } = scope;
    const isEmpty = text.trim() === '' && attachments.length === 0;
    if (isEmpty || text.length > MESSAGE_TEXT_MAX || attachments.length > MESSAGE_ATTACHMENTS_MAX) {
      throw new VerdalError('invalid-remote-outbox-message');
    }
    const models = await this.#connections.models(binding.connectionId, binding.directory);
    check();
    const model = serverModelFor(models, modelId);
    if (!model) throw new VerdalError('remote-model-unavailable');
    const parts = await outboxFileParts(attachments, check);
    const { generation, sessionId } = binding;
    const payload = {
      generation,
      sessionId,
      text,
      ...options,
      // Passed on to an engine they would lift all rules of the session, which hold the same.
      tools: {},
      model: { providerID: model.providerId, modelID: model.modelId },
      parts,
    };
    const { requestId, replay } = this.#journalSend(scope, payload);
    const made = await this.#make(scope, { ...replay, parts, requestId }, requestId);
    this.#journal.resolve((_, id) => id === requestId);
    const message = queuedMessageOf(made);
    const isShown = await this.#refreshAfterChange(scope);
    if (!isShown && made.state === 'queued') this.#showBefore(chatId, message);
    return message;
  }

  async edit(
    chatId: string,
    itemId: string,
    patch: QueuedPatch,
    order = 'sendNow' in patch ? this.reserveControl(chatId) : null,
  ): Promise<void> {
    await this.#change(chatId, itemId, order, { ...patch });
  }

  /** Gives a receipt with which the server undoes it for a while. */
  async remove(chatId: string, itemId: string): Promise<string | undefined> {
    const answer = await this.#change(chatId, itemId, null, { cancel: true }, '?undo=1');
    const receipt = isRecord(answer) ? answer.receipt : undefined;
    return outboxIdSchema.optional().parse(receipt);
  }

  async undoRemoval(chatId: string, itemId: string, receipt: string): Promise<void> {
    const scope = this.#scope(chatId);
    const { generation, sessionId } = scope.binding;
    const path = `/${outboxIdSchema.parse(itemId)}`;
    const undo = { generation, sessionId, receipt: outboxIdSchema.parse(receipt) };
    await this.#ask(scope, 'POST', path, undo);
    await this.#refreshAfterChange(scope);
  }

  /**
   * Called when an operation begins that will pause the outbox, let it go on or send at once: of
   * several that overlap only the one that began last is carried out.
   */
  reserveControl(chatId: string): number {
    if (this.#isClosed) throw new VerdalError(CANCELLED);
    const order = (this.#controlOrders.get(chatId) ?? 0) + 1;
    if (!Number.isSafeInteger(order)) {
      throw new VerdalError('remote-outbox-control-order-exhausted');
    }
    this.#controlOrders.set(chatId, order);
    return order;
  }

  async pause(chatId: string, paused: boolean, order = this.reserveControl(chatId)): Promise<void> {
    const scope = this.#scope(chatId);
    await this.refresh(chatId);
    scope.check();
    const controlRevision = this.#nextRevision(chatId, order);
    const { generation, sessionId } = scope.binding;
    await this.#ask(scope, 'POST', '/control', { generation, sessionId, paused, controlRevision });
    // A stop has more to do than to look at the queue again.
    const queue = this.#published.get(chatId);
    if (queue && queue.paused !== 'error') {
      this.#publish(chatId, { ...queue, paused: paused ? 'stopped' : null });
    }
    this.#refreshAfterChange(scope).catch(() => {});
  }

  /** The outbox stays paused. */
  async clear(chatId: string): Promise<void> {
    const { check } = this.#scope(chatId);
    const { items } = await this.refresh(chatId);
    await this.pause(chatId, true);
    for (const { id } of items) {
      check();
      await this.#change(chatId, id, null, { cancel: true });
    }
    check();
    this.discard(chatId);
  }

  /** Sends of the chat whose fate isn't known are never repeated. */
  discard(chatId: string): void {
    this.#chats.advance(chatId);
    this.#reads.delete(chatId);
    this.#journal.resolve(envelope => envelope.chatId === chatId);
  }

  forgetChat(chatId: string): void {
    this.discard(chatId);
    this.#forgetQueue(chatId);
    this.#controlOrders.delete(chatId);
  }

  forgetConnection(connectionId: string): void {
    this.#servers.advance(connectionId);
    for (const [chatId, { binding }] of this.#reads) {
      if (binding.connectionId === connectionId) this.#reads.delete(chatId);
    }
    for (const chatId of [...this.#journal.chats]) {
      const binding = this.#boundTo(chatId);
      if (!binding || binding.connectionId === connectionId) this.#forgetQueue(chatId);
    }
    this.#journal.resolve(envelope => envelope.connectionId === connectionId);
  }

  close(): void {
    this.#isClosed = true;
    this.#servers.close();
    this.#chats.close();
  }

  #forgetQueue(chatId: string): void {
    this.#published.delete(chatId);
    this.#nextWork.delete(chatId);
    this.#changes.delete(chatId);
    this.#journal.watch(chatId, false);
    this.#journal.setRevision(chatId, null);
  }

  #scope(chatId: string): Scope {
    if (this.#isClosed) throw new VerdalError(CANCELLED);
    const binding = this.#bindingOf(chatId);
    const { connectionId, environmentId } = binding;
    if (environmentId === null) throw new VerdalError('managed-outbox-required');
    const assertServer = this.#servers.capture(connectionId);
    const assertChat = this.#chats.capture(chatId);
    const check = () => {
      assertServer();
      assertChat();
      const now = this.#boundTo(chatId);
      if (!now || !sameRemoteSessionBinding(now, binding)) throw new VerdalError(CANCELLED);
    };
    return { chatId, binding, route: `/v1/environments/${environmentId}/outbox`, check };
  }

  #boundTo(chatId: string): RemoteBinding | null {
    try {
      return this.#bindingOf(chatId);
    } catch {
      return null;
    }
  }

  async #readQueue(scope: Scope): Promise<MessageQueue> {
    const { chatId, binding } = scope;
    const askedAt = Date.now();
    const outbox = await this.#read(scope);
    if (outbox.controlRevision > this.#journal.revision(chatId)) {
      this.#journal.setRevision(chatId, outbox.controlRevision);
    }
    const known = new Set(outbox.items.map(({ requestId }) => requestId));
    this.#journal.resolve(({ chatId: owner, environmentId, payload, createdAt = 0 }, requestId) => {
      if (owner !== chatId) return false;
      const isElsewhere =
        (environmentId !== undefined && environmentId !== binding.environmentId) ||
        payload.generation !== binding.generation ||
        payload.sessionId !== binding.sessionId;
      const isLost = createdAt < askedAt - LOST_MS && !this.#sending.has(requestId ?? '');
      return isElsewhere || known.has(requestId) || isLost;
    });
    const isUnresolved = [...this.#journal.envelopes.values()].some(
      envelope => envelope.chatId === chatId,
    );
    this.#journal.watch(chatId, isUnresolved || outbox.items.some(isLiveItem));
    this.#nextWork.set(chatId, nextWorkOf(outbox));
    const queue = queueOf(outbox);
    this.#publish(chatId, queue);
    return queue;
  }

  async #read(scope: Scope): Promise<Outbox> {
    const { sessionId } = scope.binding;
    const query = new URLSearchParams({ sessionId });
    const outbox = outboxSchema.parse(await this.#ask(scope, 'GET', `?${query}`));
    for (const item of outbox.items) assertOwn(item, scope.binding);
    return outbox;
  }

  #publish(chatId: string, queue: MessageQueue): void {
    const before = this.#published.get(chatId);
    if (before && canonicalJson(before) === canonicalJson(queue)) return;
    this.#published.set(chatId, queue);
    this.#emit({ type: 'queue.updated', chatId, queue });
  }

  /** Until the outbox can be read again. */
  #showBefore(chatId: string, message: QueuedMessage): void {
    const { items, ...queue } = this.#published.get(chatId) ?? { items: [], paused: null };
    if (items.some(({ id }) => id === message.id)) return;
    this.#publish(chatId, { ...queue, items: [...items, message] });
  }

  /** Whether the windows were told of the change. */
  async #refreshAfterChange({ chatId, check }: Scope): Promise<boolean> {
    // A read that is under way may have missed it.
    await this.#reads.get(chatId)?.queue.catch(() => {});
    check();
    try {
      await this.refresh(chatId);
      return true;
    } catch {
      check();
      this.#journal.watch(chatId, true);
      return false;
    }
  }

  /** Written before the message goes out: a repeat has to come under the same request. */
  #journalSend({ chatId, binding }: Scope, payload: Payload) {
    const { connectionId, environmentId, sessionId, generation } = binding;
    const { intents, envelopes } = this.#journal;
    const { text, parts } = payload;
    const fingerprint = digestOf([connectionId, environmentId, sessionId, text, parts]);
    const compact = withoutBodies(payload);
    const earlier = intents.has(fingerprint)
      ? fingerprint
      : this.#sameMessage(chatId, connectionId, compact);
    const ofChat = [...envelopes.values()].filter(envelope => envelope.chatId === chatId);
    if (earlier === undefined && ofChat.length >= CHAT_INTENT_LIMIT) {
      throw new VerdalError('remote-outbox-unresolved-intent-limit');
    }
    const known = earlier === undefined ? undefined : envelopes.get(earlier);
    const requestId =
      (earlier !== undefined && intents.get(earlier)) ||
      `oq_${randomBytes(REQUEST_BYTES).toString('hex')}`;
    const replay = { ...(known?.payload ?? compact), generation, sessionId };
    if (earlier !== fingerprint || known?.payload.generation !== generation) {
      if (earlier !== undefined) {
        intents.delete(earlier);
        envelopes.delete(earlier);
      }
      intents.set(fingerprint, requestId);
      envelopes.set(fingerprint, {
        chatId,
        connectionId,
        ...(environmentId !== null && { environmentId }),
        createdAt: known?.createdAt ?? Date.now(),
        payload: replay,
      });
      this.#journal.save();
    }
    this.#journal.watch(chatId, true);
    return { requestId, replay };
  }

  /** An earlier attempt in an environment that this one goes on from. */
  #sameMessage(chatId: string, connectionId: string, compact: Payload): string | undefined {
    const messageOf = ({ sessionId, text, parts }: Payload) =>
      canonicalJson([sessionId, text, parts]);
    const wanted = messageOf(compact);
    return [...this.#journal.envelopes].find(
      ([, envelope]) =>
        envelope.chatId === chatId &&
        envelope.connectionId === connectionId &&
        messageOf(envelope.payload) === wanted,
    )?.[0];
  }

  async #make(scope: Scope, payload: Payload, requestId: string): Promise<OutboxItem> {
    let made: OutboxItem;
    this.#sending.add(requestId);
    try {
      made = outboxItemSchema.parse(await this.#ask(scope, 'POST', '', payload));
    } catch (error) {
      scope.check();
      // The server may have taken it all the same: then the user must not be asked to repeat it.
      const outbox = await this.#read(scope).catch(() => null);
      const taken = outbox?.items.find(item => item.requestId === requestId);
      if (!taken) throw error;
      made = taken;
    } finally {
      this.#sending.delete(requestId);
    }
    assertOwn(made, scope.binding);
    if (made.requestId !== requestId) throw new VerdalError('remote-outbox-scope-mismatch');
    return made;
  }

  async #change(
    chatId: string,
    itemId: string,
    order: number | null,
    patch: Payload,
    query = '',
  ): Promise<unknown> {
    const scope = this.#scope(chatId);
    const id = outboxIdSchema.parse(itemId);
    const { items } = await this.refresh(chatId);
    scope.check();
    if (!items.some(item => item.id === id)) {
      throw new VerdalError('remote-queued-message-not-editable');
    }
    const { generation } = scope.binding;
    const answer = await this.#ask(scope, 'PATCH', `/${id}${query}`, {
      generation,
      ...patch,
      ...(order !== null && { controlRevision: this.#nextRevision(chatId, order) }),
    });
    await this.#refreshAfterChange(scope);
    return answer;
  }

  /** Written before it is sent, so that none is ever used twice. */
  #nextRevision(chatId: string, order: number): number {
    if (this.#controlOrders.get(chatId) !== order) {
      throw new VerdalError('remote-outbox-control-superseded');
    }
    const revision = this.#journal.revision(chatId) + 1;
    if (!Number.isSafeInteger(revision)) {
      throw new VerdalError('remote-outbox-control-revision-exhausted');
    }
    this.#journal.setRevision(chatId, revision);
    return revision;
  }

  async #ask(
    { chatId, binding, route, check }: Scope,
    method: string,
    suffix: string,
    body?: Payload,
  ): Promise<unknown> {
    const init = { method, ...(body && { body: JSON.stringify(body) }) };
    try {
      const { connectionId } = binding;
      const answer = await this.#connections.requestControl(connectionId, route + suffix, init);
      check();
      return answer;
    } finally {
      // Also without an answer: the server may have acted.
      if (body) this.#changes.set(chatId, this.changes(chatId) + 1);
    }
  }
}

function assertOwn(item: OutboxItem, binding: RemoteBinding): void {
  const isOwn =
    item.environmentId === binding.environmentId &&
    item.sessionId === binding.sessionId &&
    item.generation === binding.generation;
  if (!isOwn) throw new VerdalError('remote-outbox-scope-mismatch');
}
