/**
 * Brings what the main process tells into the store. While the window starts it also remembers
 * what was told, because the answers of the first reads may be older.
 */

import type { AuthState } from '../../domain/account/auth-state.ts';
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { TranscriptionEvent } from '../../domain/calls/transcription-state.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { parsePeerChatKey } from '../../domain/computers/peers.ts';
import type { ScheduledEvent, ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { TranscriptionController } from '../calls/transcription-controller.ts';
import type { ChatsController } from '../chats/chats-controller.ts';
import type { PeersController } from '../computers/peers-controller.ts';
import type { ChatSettingsController } from '../tasks/chat-settings-controller.ts';
import type { UpdatesController } from '../updates/updates-controller.ts';
import { newShowParts } from '../workspace/new-show-parts.ts';
import type { WorkspaceController } from '../workspace/workspace-controller.ts';
import type { AppState } from './app-state.ts';
import type { ControllerDeps } from './controller-deps.ts';
import { afterAgentEvent, afterScheduledEvent } from './event-changes.ts';
import { applyRecordChanges } from './record-changes.ts';

/** Lists that the main process answers when asked and tells anew by events. */
type ToldList = 'remoteConnections' | 'models' | 'chats' | 'scheduledTasks' | 'decisions';

/** Null for what could not be read. */
export type FirstReads = {
  readonly [Slice in ToldList | 'queues' | 'hostPermissions']: AppState[Slice] | null;
};

export interface RouterDeps extends ControllerDeps {
  readonly chats: ChatsController;
  readonly chatSettings: ChatSettingsController;
  readonly updates: UpdatesController;
  readonly workspace: WorkspaceController;
  readonly peers: PeersController;
  readonly transcription: TranscriptionController;
}

/** For who has clicked a notification, and wants to see what it told of. */
const NOTHING_OVER_THE_PAGE = { settingsOpen: false, searchOpen: false } as const;

export class PortEventRouter {
  readonly #core: RouterDeps;
  #unsubscribe: readonly (() => void)[] = [];
  #collecting = false;
  readonly #heard = new Set<ToldList>();
  /** Null for those that were removed. */
  readonly #changedChats = new Map<string, ChatRecord | null>();
  readonly #changedTasks = new Map<string, ScheduledTask | null>();

  constructor(core: RouterDeps) {
    this.#core = core;
  }

  subscribe(): void {
    const { ports, store } = this.#core;
    this.#collecting = true;
    this.#unsubscribe = [
      ports.remote.subscribe(connections => {
        this.#replace('remoteConnections', connections);
        if (!this.#collecting) this.#core.ensureDraftPlace();
      }),
      ports.auth.subscribe(state => this.#onAuth(state)),
      ports.catalog.subscribe(models => {
        this.#replace('models', models);
        this.#ensureDraftModel();
      }),
      ports.balance.subscribe(({ balance, router }) => {
        store.patch({ balance, router });
        this.#ensureDraftModel();
      }),
      ports.sandbox.subscribe(sandbox => store.patch({ sandbox, sandboxToldAt: Date.now() })),
      ports.updates.subscribe(state => this.#core.updates.onUpdateNotice(state)),
      ports.agent.subscribe(event => this.#onAgent(event)),
      ports.scheduled.subscribe(event => this.#onScheduled(event)),
      ports.notify.subscribe(chatId => this.#onNotificationClicked(chatId)),
      ports.terminals.subscribe(event => {
        if (event.type === 'opened') this.#onTerminalOpened(event.chatId);
      }),
      ports.transcription.subscribe(event => this.#onTranscription(event)),
      ports.decisions.subscribe(decisions => this.#replace('decisions', decisions)),
    ];
  }

  /** What the first reads make of the state: whatever an event told meanwhile is newer. */
  initialState(read: FirstReads, state: AppState): Pick<AppState, keyof FirstReads | 'chatsRead'> {
    const newer = <List extends ToldList>(list: List) =>
      this.#heard.has(list) ? null : read[list];
    const chats = newer('chats');
    const tasks = newer('scheduledTasks');
    return {
      remoteConnections: newer('remoteConnections') ?? state.remoteConnections,
      models: newer('models') ?? state.models,
      chats: chats ? this.#initialChats(chats) : state.chats,
      chatsRead: state.chatsRead || chats !== null,
      scheduledTasks: tasks ? applyRecordChanges(tasks, this.#changedTasks) : state.scheduledTasks,
      decisions: newer('decisions') ?? state.decisions,
      queues: this.#withoutRemovedChats({ ...read.queues, ...state.queues }),
      hostPermissions: read.hostPermissions ?? state.hostPermissions,
    };
  }

  /** The first reads are in the store: from here on nothing has to be remembered. */
  settled(): void {
    this.#collecting = false;
    this.#heard.clear();
    this.#changedChats.clear();
    this.#changedTasks.clear();
  }

  stop(): void {
    for (const unsubscribe of this.#unsubscribe) unsubscribe();
    this.#unsubscribe = [];
    this.settled();
  }

  #initialChats(read: readonly ChatRecord[]): readonly ChatRecord[] {
    const chats = this.#core.chats.retainCreations(applyRecordChanges(read, this.#changedChats));
    return chats.map(chat => this.#core.chatSettings.withPending(chat));
  }

  #replace<List extends ToldList>(list: List, value: AppState[List]): void {
    this.#hear(list);
    this.#core.store.patch({ [list]: value });
  }

  #hear(list: ToldList): void {
    if (this.#collecting) this.#heard.add(list);
  }

  /** Not while the window starts: the draft would count as touched, and miss the user's defaults. */
  #ensureDraftModel(): void {
    if (!this.#collecting) this.#core.ensureDraftModel();
  }

  #onAuth(auth: AuthState): void {
    const { ports, store } = this.#core;
    const signedIn = auth.kind === 'signed-in';
    store.patch(signedIn ? { auth } : { auth, balance: null });
    // A balance that cannot be had now comes with a later event.
    if (signedIn) ports.balance.refresh().catch(() => {});
  }

  #onAgent(event: AgentEvent): void {
    if (event.type === 'chats.reset') this.#hear('chats');
    if (this.#collecting && event.type === 'chat.updated') {
      this.#changedChats.set(event.chat.id, event.chat);
    }
    if (this.#collecting && event.type === 'chat.removed') {
      this.#changedChats.set(event.chatId, null);
    }
    const { store, workspace } = this.#core;
    const pointedTo = newShowParts(event, store.get());
    const shown = this.#core.chatSettings.observe(this.#core.chats.observe(event));
    store.patch(state => afterAgentEvent(shown, state));
    if ('chatId' in event) for (const part of pointedTo) workspace.showPart(event.chatId, part);
    if (event.type === 'preview.opened') this.#onPreviewOpened(event);
  }

  /** As with terminals: only where the user looks at the chat. */
  #onPreviewOpened({ chatId, url }: { readonly chatId: string; readonly url: string }): void {
    const { store, workspace } = this.#core;
    const { activeChatId, ui } = store.get();
    if (chatId === activeChatId && ui.view === 'task') workspace.openArtifact(url);
  }

  /** It may be of a chat on another computer, or of one here while another computer is shown. */
  #onNotificationClicked(chatKey: string): void {
    const { patchUi, peers, selectChat, store } = this.#core;
    patchUi(NOTHING_OVER_THE_PAGE);
    const peer = parsePeerChatKey(chatKey);
    if (peer) {
      peers.openChat(peer.deviceId, peer.chatId);
      return;
    }
    if (store.get().peers.selected !== null) peers.select(null);
    selectChat(chatKey);
  }

  /** Whoever clicks a notification about a call wants to see it, whatever is shown now. */
  #onTranscription(event: TranscriptionEvent): void {
    const { patchUi, peers, store, transcription } = this.#core;
    transcription.onEvent(event);
    if (event.type !== 'open') return;
    patchUi(NOTHING_OVER_THE_PAGE);
    if (store.get().peers.selected !== null) peers.select(null);
  }

  /** By an agent, who wants the user to see it, but not to be taken from another page. */
  #onTerminalOpened(chatId: string): void {
    if (chatId !== this.#core.store.get().activeChatId) return;
    this.#core.patchUi({ workspaceOpen: true, workspaceTab: 'terminal' });
  }

  #onScheduled(event: ScheduledEvent): void {
    if (event.type === 'reset') this.#hear('scheduledTasks');
    if (this.#collecting && event.type === 'updated') {
      this.#changedTasks.set(event.task.id, event.task);
    }
    if (this.#collecting && event.type === 'removed') this.#changedTasks.set(event.id, null);
    this.#core.store.patch(state => afterScheduledEvent(event, state));
  }

  #withoutRemovedChats(queues: AppState['queues']): AppState['queues'] {
    const entries = Object.entries(queues);
    return Object.fromEntries(entries.filter(([id]) => this.#changedChats.get(id) !== null));
  }
}
