/**
 * Everything that the main process tells a window, as one set of listeners for each stream. The
 * events are counted: whoever reads a state can tell that the answer is older than what was told.
 */

import type { AuthState } from '../../domain/account/auth-state.ts';
import type { BalanceSnapshot, RouterModel } from '../../domain/account/router-records.ts';
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { AgentTabEvent } from '../../domain/browser/agent-tab.ts';
import type { TranscriptionEvent } from '../../domain/calls/transcription-state.ts';
import type { MessageQueue } from '../../domain/chats/message-queue.ts';
import type { RemoteControlEvent } from '../../domain/computers/remote-control.ts';
import type { DecisionsSnapshot } from '../../domain/decisions/decisions.ts';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import type { PreviewServer } from '../../domain/preview-servers/preview-server.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { ScheduledEvent } from '../../domain/schedules/scheduled-tasks.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { TerminalEvent } from '../../domain/terminals/terminal-tab.ts';
import type { UpdateState } from '../../domain/updates/update-state.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { Stream } from './app-ports.ts';
import { TrackedChats } from './tracked-chats.ts';

/** What is counted together: chats and their queues are read apart from what agents do. */
export type CountedStream = Exclude<StreamEvent['port'], 'agent'> | 'agent' | 'chats' | 'queues';

/** A stream whose last state can be read at any time. */
class StateStream<State> extends Emitter<State> {
  latest: State | null = null;

  tell(state: State): void {
    this.latest = state;
    this.emit(state);
  }
}

/** What a port shows of its stream: nobody else can tell anything on it. */
export function streamOf<Event>(emitter: Emitter<Event>): Stream<Event> {
  return { subscribe: listener => emitter.subscribe(listener) };
}

export class PortStreams {
  readonly agent = new Emitter<AgentEvent>();
  readonly remote = new Emitter<readonly RemoteConnectionInfo[]>();
  readonly remoteControl = new Emitter<RemoteControlEvent>();
  readonly transcription = new Emitter<TranscriptionEvent>();
  readonly agentTabs = new Emitter<AgentTabEvent>();
  readonly servers = new Emitter<PreviewServer>();
  readonly terminals = new Emitter<TerminalEvent>();
  readonly browserLinks = new Emitter<string>();
  readonly scheduled = new Emitter<ScheduledEvent>();
  readonly notify = new Emitter<string>();
  readonly decisions = new Emitter<DecisionsSnapshot>();
  readonly catalog = new Emitter<readonly RouterModel[]>();
  readonly auth = new StateStream<AuthState>();
  readonly balance = new StateStream<BalanceSnapshot>();
  readonly sandbox = new StateStream<SandboxState>();
  readonly updates = new StateStream<UpdateState>();
  readonly chats = new TrackedChats();
  readonly #counts = new Map<CountedStream, number>();

  countOf(stream: CountedStream): number {
    return this.#counts.get(stream) ?? 0;
  }

  route(event: StreamEvent): void {
    if (event.port !== 'agent' && event.port !== 'update') this.#count(event.port);
    switch (event.port) {
      case 'agent':
        this.#routeAgent(event.event);
        break;
      case 'update':
        this.tellUpdate(event);
        break;
      case 'remote':
        this.remote.emit(event.connections);
        break;
      case 'remoteControl':
        this.remoteControl.emit(event.event);
        break;
      case 'transcription':
        this.transcription.emit(event.event);
        break;
      case 'agentBrowser':
        this.agentTabs.emit(event.event);
        break;
      case 'servers':
        this.servers.emit(event.event.server);
        break;
      case 'terminal':
        this.terminals.emit(event.event);
        break;
      case 'browser':
        this.browserLinks.emit(event.url);
        break;
      case 'scheduled':
        this.scheduled.emit(event.event);
        break;
      case 'notify':
        this.notify.emit(event.chatId);
        break;
      case 'decisions':
        this.decisions.emit(event.snapshot);
        break;
      case 'catalog':
        this.catalog.emit(event.models);
        break;
      case 'auth':
        this.auth.tell(event.state);
        break;
      case 'balance':
        this.balance.tell(event.snapshot);
        break;
      case 'sandbox':
        this.sandbox.tell(event.state);
        break;
    }
  }

  /** Who installs updates, and which, is not said every time. */
  tellUpdate(state: UpdateState): void {
    this.#count('update');
    const { version, downloaded, installing, progress } = state;
    const automatic = state.automatic ?? this.updates.latest?.automatic;
    const channel = state.channel ?? this.updates.latest?.channel;
    this.updates.tell({
      version,
      downloaded,
      installing,
      progress,
      manual: state.manual ?? null,
      ...(automatic !== undefined && { automatic }),
      ...(channel !== undefined && { channel }),
    });
  }

  queueIs(chatId: string, queue: MessageQueue): void {
    this.chats.queueIs(chatId, queue.items.length > 0 || queue.paused !== null);
  }

  #routeAgent(event: AgentEvent): void {
    switch (event.type) {
      case 'messages.reset':
      case 'message.updated':
        this.chats.messagesChanged(event.chatId);
        break;
      case 'chat.removed':
        this.chats.removed(event.chatId);
        this.#count('chats');
        this.#count('queues');
        break;
      case 'chats.reset':
      case 'chat.updated':
        this.#count('chats');
        break;
      case 'queue.updated':
        this.queueIs(event.chatId, event.queue);
        this.#count('queues');
        break;
      default:
        this.#count('agent');
    }
    this.agent.emit(event);
  }

  #count(stream: CountedStream): void {
    this.#counts.set(stream, this.countOf(stream) + 1);
  }
}
