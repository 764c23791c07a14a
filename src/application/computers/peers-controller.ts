/**
 * What the screens do with the account's other computers. Calls that change nothing in the store, and
 * whose caller shows what fails, go to `ports.remoteControl` directly.
 */
import type { PeerOutcome } from '../../domain/computers/peer-views.ts';
import {
  assertPeerOutcome,
  isDeviceReachable,
  isHostingDevice,
} from '../../domain/computers/peers.ts';
import type { RemoteControlPolicyPatch } from '../../domain/computers/policy.ts';
import type {
  RemoteControlEvent,
  RemoteControlState,
} from '../../domain/computers/remote-control.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { withEntry } from '../app/record-changes.ts';
import {
  afterPeerEvent,
  type PeerChat,
  type PeersState,
  peerFeedKey,
  withOutcome,
  withoutPick,
} from './peers-state.ts';

/** How often the lists of other computers are read anew where they are shown. */
export const PEER_REFRESH_MS = 30_000;

type PeersDeps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'patchUi'>;

export class PeersController {
  readonly #core: PeersDeps;
  /** By device: the reading that is under way. */
  readonly #prefetching = new Map<string, symbol>();
  /** Rises whenever what was begun before may concern other devices or another account. */
  #authority = 0;
  #lifetime = 0;
  #stateRevision = 0;
  #stopped = true;
  #unsubscribe = () => {};

  constructor(core: PeersDeps) {
    this.#core = core;
  }

  async start(): Promise<void> {
    this.stop();
    this.#stopped = false;
    const lifetime = this.#lifetime;
    const revision = this.#stateRevision;
    const isCurrent = () => !this.#stopped && lifetime === this.#lifetime;
    const settled = new Set<string>();
    this.#unsubscribe = this.#port.subscribe(event => {
      if (!isCurrent()) return;
      if (event.type === 'outcome') settled.add(event.outcome.requestId);
      this.onEvent(event);
    });
    // Another window or the next event tells what could not be read.
    const [state, outcomes] = await Promise.all([
      this.#port.state().catch(() => null),
      this.#port.outcomes().catch(() => []),
    ]);
    if (!isCurrent()) return;
    const missed = outcomes.filter(({ requestId }) => !settled.has(requestId));
    this.#patch(peers => ({ outcomes: missed.reduce(withOutcome, peers.outcomes) }));
    if (state && revision === this.#stateRevision) this.onEvent({ type: 'state', state });
  }

  stop(): void {
    this.#stopped = true;
    this.#authority += 1;
    this.#lifetime += 1;
    this.#prefetching.clear();
    this.#unsubscribe();
  }

  onEvent(event: RemoteControlEvent): void {
    const before = this.#peers;
    if (event.type === 'state') {
      this.#stateRevision += 1;
      if (isOtherAuthority(before.state, event.state)) {
        this.#authority += 1;
        this.#prefetching.clear();
      }
    }
    this.#patch(peers => afterPeerEvent(event, peers));
    if (event.type !== 'state') return;
    this.#leaveClosedChat();
    if (event.state.status === 'active' && event.state.connected) this.prefetch();
  }

  /** Reads the computers that can be reached and aren't known yet; `fresh`: also what is too old. */
  prefetch(fresh = false, now = Date.now()): void {
    if (this.#stopped) return;
    const { state, views, active } = this.#peers;
    for (const device of state.devices) {
      const { id } = device;
      const view = views[id];
      const isOld = now - (view?.snapshotAt ?? Number.NEGATIVE_INFINITY) >= PEER_REFRESH_MS;
      const isGood = view?.error === null && !(fresh && isOld);
      const isWanted = !device.self && isHostingDevice(device) && isDeviceReachable(device);
      if (!isWanted || isGood || this.#prefetching.has(id) || active?.deviceId === id) continue;
      const reading = Symbol(id);
      this.#prefetching.set(id, reading);
      const end = () => {
        if (this.#prefetching.get(id) === reading) this.#prefetching.delete(id);
      };
      this.#port.open(id, null).then(end, end);
    }
  }

  /** Shows that computer's screens, or this one's for null. */
  select(deviceId: string | null): void {
    if (this.#stopped) return;
    const { selected, active } = this.#peers;
    const isChanged = deviceId !== null && deviceId !== selected;
    const kept = deviceId !== null && active?.deviceId === deviceId ? active : null;
    this.#patch(() => ({ selected: deviceId, active: kept }));
    if (isChanged && !kept) {
      this.#core.store.patch(({ ui }) => ({
        activeChatId: null,
        ui: { ...ui, view: 'task', projectPath: null },
      }));
    }
    this.#leaveClosedChat();
    if (deviceId !== null) void this.#read(deviceId, null);
  }

  openChat(deviceId: string, chatId: string): void {
    if (this.#stopped) return;
    this.#patch(({ feedErrors }) => ({
      selected: deviceId,
      active: { deviceId, chatId },
      feedErrors: withEntry(feedErrors, peerFeedKey(deviceId, chatId), null),
    }));
    this.#core.patchUi({ view: 'peer', projectPath: null, settingsOpen: false });
    void this.#read(deviceId, chatId);
  }

  /** The application of that computer shows the chat from now on. */
  consumeActive(): void {
    if (this.#stopped) return;
    this.#patch(() => ({ active: null }));
    this.#leaveClosedChat();
  }

  refresh(): void {
    const { active, selected } = this.#peers;
    if (this.#stopped) return;
    if (active) void this.#read(active.deviceId, active.chatId);
    else if (selected !== null) void this.#read(selected, null);
  }

  async enable(): Promise<void> {
    await this.#updateState(this.#port.enable);
  }

  async disable(): Promise<void> {
    await this.#updateState(this.#port.disable);
  }

  rename(deviceId: string, name: string): Promise<boolean> {
    return this.#updateState(() => this.#port.rename(deviceId, name));
  }

  async setPolicy(patch: RemoteControlPolicyPatch): Promise<void> {
    await this.#updateState(() => this.#port.setPolicy(patch));
  }

  confirmWebApprovals(code: string): Promise<boolean> {
    return this.#updateState(() => this.#port.confirmWebApprovals(code));
  }

  /** Keeps a message for the open chat until its computer is back. */
  async defer(text: string): Promise<boolean> {
    const { active } = this.#peers;
    if (!active) return false;
    return this.#updateState(() => this.#port.defer(active.deviceId, active.chatId, text));
  }

  async cancelDeferred(id: string): Promise<void> {
    await this.#updateState(() => this.#port.cancelDeferred(id));
  }

  answerQuestion(
    partId: string,
    answers: readonly (readonly string[])[],
  ): Promise<PeerOutcome | null> {
    return this.#mutate(({ deviceId, chatId }) =>
      this.#port.answerQuestion(deviceId, chatId, partId, answers),
    );
  }

  /** `code`: one of the other computer's authenticator. */
  answerPermission(
    partId: string,
    choice: 'once' | 'reject',
    code?: string,
  ): Promise<PeerOutcome | null> {
    return this.#mutate(({ deviceId, chatId }) =>
      this.#port.answerPermission(
        deviceId,
        chatId,
        partId,
        choice,
        ...(code === undefined ? [] : [code]),
      ),
    );
  }

  /** A new task like that chat; it is shown once it was made. */
  createChat(deviceId: string, likeChatId: string, text: string): Promise<PeerOutcome | null> {
    return this.#makeChat(() => this.#port.createChat(deviceId, likeChatId, text));
  }

  fork(deviceId: string, chatId: string, messageId: string | null): Promise<PeerOutcome | null> {
    return this.#makeChat(async () => {
      const outcome = await this.#port.fork(deviceId, chatId, messageId);
      assertPeerOutcome(outcome);
      return outcome;
    });
  }

  /** Null: the user chose nothing. */
  async answerPick(id: string, paths: readonly string[] | null): Promise<void> {
    if (this.#stopped) return;
    const lifetime = this.#lifetime;
    this.#patch(peers => ({ picks: withoutPick(peers, id) }));
    try {
      await this.#port.answerPick(id, paths);
    } catch (error) {
      if (lifetime === this.#lifetime) this.#core.toasts.report(error);
    }
  }

  get #port(): ControllerDeps['ports']['remoteControl'] {
    return this.#core.ports.remoteControl;
  }

  get #peers(): PeersState {
    return this.#core.store.get().peers;
  }

  #patch(change: (peers: PeersState) => Partial<PeersState>): void {
    this.#core.store.patch(({ peers }) => ({ peers: { ...peers, ...change(peers) } }));
  }

  #leaveClosedChat(): void {
    const { peers, ui } = this.#core.store.get();
    if (ui.view === 'peer' && !peers.active) this.#core.patchUi({ view: 'task' });
  }

  /** What was read is told by events; so is why it could not be. */
  async #read(deviceId: string, chatId: string | null): Promise<void> {
    await this.#whileThere(() => this.#port.open(deviceId, chatId));
  }

  async #mutate(change: (chat: PeerChat) => Promise<PeerOutcome>): Promise<PeerOutcome | null> {
    const { active } = this.#peers;
    return active && this.#whileThere(() => change(active));
  }

  async #makeChat(make: () => Promise<PeerOutcome>): Promise<PeerOutcome | null> {
    const isThere = this.#place();
    const outcome = await this.#whileThere(make);
    if (outcome?.state === 'done' && outcome.createdChatId !== undefined && isThere()) {
      this.openChat(outcome.deviceId, outcome.createdChatId);
    }
    return outcome;
  }

  /** A failure is shown only to a user who is still where the call was made. */
  async #whileThere<Result>(call: () => Promise<Result>): Promise<Result | null> {
    if (this.#stopped) return null;
    const isThere = this.#place();
    try {
      return await call();
    } catch (error) {
      if (isThere()) this.#core.toasts.report(error);
      return null;
    }
  }

  #place(): () => boolean {
    const authority = this.#authority;
    const { selected, active } = this.#peers;
    const { view } = this.#core.store.get().ui;
    return () => {
      const { peers, ui } = this.#core.store.get();
      return (
        !this.#stopped &&
        authority === this.#authority &&
        selected === peers.selected &&
        active === peers.active &&
        view === ui.view
      );
    };
  }

  /** An event that comes before the answer is newer. */
  async #updateState(call: () => Promise<RemoteControlState>): Promise<boolean> {
    if (this.#stopped) return false;
    const lifetime = this.#lifetime;
    const revision = this.#stateRevision;
    try {
      const state = await call();
      const isNewest = lifetime === this.#lifetime && revision === this.#stateRevision;
      if (isNewest) this.onEvent({ type: 'state', state });
      return true;
    } catch (error) {
      if (lifetime === this.#lifetime) this.#core.toasts.report(error);
      return false;
    }
  }
}

function isOtherAuthority(before: RemoteControlState, now: RemoteControlState): boolean {
  const listed = new Set(now.devices.map(({ id }) => id));
  return (
    before.status !== now.status ||
    before.device?.id !== now.device?.id ||
    before.devices.some(({ id }) => !listed.has(id))
  );
}
