/**
 * Deletes the chats of servers. A chat that was gone only here would come back on the user's other
 * devices: it stays listed until its server has confirmed that it is gone there.
 */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { sameRemoteSessionBinding } from '../../../../domain/servers/server-tasks.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { isMissing, replyTo } from '../engine-answers.ts';
import type { RemoteBinding } from '../journal-records.ts';
import type { DeletionServices } from './deletion-services.ts';
import { purgeOnServer } from './purge-on-server.ts';

const DELETE_RETRY_MS = 15_000;
const DELETE_RETRY_MAX_MS = 600_000;
const MAX_FORGOTTEN_SESSIONS = 1024;

interface Retry {
  readonly attempts: number;
  /** No attempt is made by itself before. */
  readonly at: number;
}

export class RemoteAgentDeletion {
  readonly #services: DeletionServices;
  readonly #settling = new Map<string, number>();
  readonly #deleting = new Map<string, Promise<void>>();
  readonly #retries = new Map<string, Retry>();
  /** The oldest first. */
  readonly #forgotten = new Set<string>();

  constructor(services: DeletionServices) {
    this.#services = services;
  }

  /** The user deletes the chat. Fails with "remote-chat-delete-pending" until the server says yes. */
  async remove(chatId: string): Promise<void> {
    const { authority } = this.#services;
    if (authority.orphan(chatId)) return this.forgetPurged(chatId);
    authority.chat(chatId);
    this.#retries.delete(chatId);
    await this.deleteEverywhere(chatId);
  }

  /** The same for a chat of which perhaps only leftovers are here. */
  async purge(chatId: string): Promise<void> {
    if (this.#services.store.getChat(chatId)) return this.remove(chatId);
    this.forgetPurged(chatId);
  }

  /** One at a time for each chat: who asks during a deletion gets its outcome. */
  deleteEverywhere(chatId: string): Promise<void> {
    const running = this.#deleting.get(chatId);
    if (running) return running;
    const { authority, ordered } = this.#services;
    authority.stop(chatId);
    const deletion = this.settle(chatId, () => ordered(chatId, () => this.#delete(chatId))).finally(
      () => this.#deleting.delete(chatId),
    );
    this.#deleting.set(chatId, deletion);
    return deletion;
  }

  /** `back` are servers that have just been connected: their chats don't wait any longer. */
  retryDeletes(back?: ReadonlySet<string>): void {
    const { state, store, authority, connections, closed } = this.#services;
    if (closed()) return;
    for (const chatId of [...state.pendingDeletes.keys()]) {
      if (this.#deleting.has(chatId)) continue;
      if (!store.getChat(chatId)) {
        this.#noLongerPending(chatId);
        state.save();
        continue;
      }
      if (authority.orphan(chatId)) {
        this.forgetPurged(chatId);
        continue;
      }
      const binding = state.bindings.get(chatId);
      if (!binding) continue;
      const { connectionId } = binding;
      const isDue = back
        ? back.has(connectionId)
        : (this.#retries.get(chatId)?.at ?? 0) <= Date.now();
      if (!isDue || connections.get(connectionId).status !== 'connected') continue;
      // It has noted when it is to be tried again.
      this.deleteEverywhere(chatId).catch(() => {});
    }
  }

  /** Drops all that this computer has of the chat, and asks nobody. */
  forgetPurged(chatId: string): void {
    const { state, store, observation, decisions, snapshots, outbox, emit } = this.#services;
    const isStored = store.getChat(chatId) !== null;
    const binding = state.bindings.get(chatId);
    if (binding) this.#rememberForgotten(binding);
    this.#noLongerPending(chatId);
    observation.unwatch(chatId);
    observation.cancelRefresh(chatId);
    decisions.forget(chatId);
    snapshots.forget(chatId);
    if (isStored) store.removeChat(chatId);
    for (const records of [
      state.bindings,
      state.detached,
      state.waitingPrompts,
      state.projectLeases,
      state.delivery,
      state.resumeIntents,
      state.inputCopies,
    ]) {
      records.delete(chatId);
    }
    state.save();
    outbox.forgetChat(chatId);
    if (isStored) emit({ type: 'chat.removed', chatId });
  }

  /** Another client of the server has deleted the session: there is no failure to show for that. */
  forgetDeletedElsewhere(chatId: string, binding: RemoteBinding): void {
    const { state, log } = this.#services;
    if (this.#isOnItsWayOut(chatId) || state.pendingDeletes.has(chatId)) return;
    const now = state.bindings.get(chatId);
    if (!now || !sameRemoteSessionBinding(now, binding)) return;
    log(`remote: ${chatId}: session deleted on the server, forgotten here`);
    this.forgetPurged(chatId);
  }

  /** A server says that it has deleted the session: it is asked once more before that counts. */
  sessionDeletedEvent(chatId: string): void {
    const binding = this.#services.state.bindings.get(chatId);
    if (binding && !this.#isOnItsWayOut(chatId)) void this.#forgetIfGone(chatId, binding);
  }

  /** Whether the session was deleted there, and the chat is gone from here now too. */
  async dropIfDeleted(chatId: string): Promise<boolean> {
    const { state, store } = this.#services;
    const binding = state.bindings.get(chatId);
    const isOurs = this.#isOnItsWayOut(chatId) || state.pendingDeletes.has(chatId);
    if (!binding || binding.environmentId !== null || isOurs || !store.getChat(chatId))
      return false;
    await this.#forgetIfGone(chatId, binding);
    return store.getChat(chatId) === null;
  }

  /** Only the server itself can say so: one that can't be reached removes nothing. */
  async sessionGone({ v2 }: Pick<RemoteClients, 'v2'>, binding: RemoteBinding): Promise<boolean> {
    const { sessionId: sessionID, directory } = binding;
    return isMissing(await replyTo(v2.session.get({ sessionID, directory })));
  }

  /** While it lasts, what happens to the chat is no activity, and a deletion isn't taken for another's. */
  async settle<T>(chatId: string, operation: () => Promise<T>): Promise<T> {
    this.#settling.set(chatId, (this.#settling.get(chatId) ?? 0) + 1);
    try {
      return await operation();
    } finally {
      const others = (this.#settling.get(chatId) ?? 1) - 1;
      if (others > 0) this.#settling.set(chatId, others);
      else this.#settling.delete(chatId);
    }
  }

  isSettling(chatId: string): boolean {
    return this.#settling.has(chatId);
  }

  /** For a chat that is put away, which goes on whatever becomes of this. */
  async stopOnTheWayOut(chatId: string): Promise<void> {
    const { stop, log } = this.#services;
    await stop(chatId).catch(error =>
      log(`remote: ${chatId}: not stopped on its way out: ${messageOf(error)}`),
    );
  }

  /** Whether a session, by its key, was deleted here: a list that was read before still holds it. */
  forgotten(key: string): boolean {
    return this.#forgotten.has(key);
  }

  async #delete(chatId: string): Promise<void> {
    const { store, authority, state, log } = this.#services;
    if (!store.getChat(chatId)) return;
    if (authority.orphan(chatId)) return this.forgetPurged(chatId);
    try {
      await purgeOnServer(this.#services, chatId);
    } catch (error) {
      if (!store.getChat(chatId)) return;
      const failures = this.#retries.get(chatId)?.attempts ?? 0;
      const delay = backoffMs(failures, DELETE_RETRY_MS, DELETE_RETRY_MAX_MS);
      this.#retries.set(chatId, { attempts: failures + 1, at: Date.now() + delay });
      if (!state.pendingDeletes.has(chatId)) {
        state.pendingDeletes.set(chatId, Date.now());
        state.save();
      }
      log(
        `remote: ${chatId}: deletion not confirmed by the server, tried again later: ${messageOf(error)}`,
      );
      throw new VerdalError('remote-chat-delete-pending', undefined, { cause: error });
    }
    this.forgetPurged(chatId);
  }

  async #forgetIfGone(chatId: string, binding: RemoteBinding): Promise<void> {
    const context = await this.#services.authority.context(chatId).catch(() => null);
    if (context && (await this.sessionGone(context.client, binding))) {
      this.forgetDeletedElsewhere(chatId, binding);
    }
  }

  #isOnItsWayOut(chatId: string): boolean {
    return this.#settling.has(chatId) || this.#deleting.has(chatId);
  }

  #noLongerPending(chatId: string): void {
    this.#services.state.pendingDeletes.delete(chatId);
    this.#retries.delete(chatId);
  }

  #rememberForgotten(binding: RemoteBinding): void {
    this.#forgotten.add(sessionKey(binding));
    const [oldest] = this.#forgotten;
    if (this.#forgotten.size > MAX_FORGOTTEN_SESSIONS && oldest !== undefined) {
      this.#forgotten.delete(oldest);
    }
  }
}

export function sessionKey({
  connectionId,
  directory,
  environmentId,
  sessionId,
}: Omit<RemoteBinding, 'chatId' | 'generation'>): string {
  return JSON.stringify([connectionId, directory, environmentId, sessionId]);
}
