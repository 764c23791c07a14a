/** Everything that a window knows of the computer it shows. Each feature adds its own slices. */

import type { AuthState } from '../../domain/account/auth-state.ts';
import type {
  RouterCredits,
  RouterModel,
  RouterStatus,
} from '../../domain/account/router-records.ts';
import type { ChatNetworkRetry, ReconfiguringPhase } from '../../domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord, SubagentRecord } from '../../domain/chats/chat-records.ts';
import type { MessageQueue } from '../../domain/chats/message-queue.ts';
import { type DecisionsSnapshot, EMPTY_DECISIONS } from '../../domain/decisions/decisions.ts';
import {
  type HostPermissions,
  NO_HOST_PERMISSIONS,
  type SandboxState,
} from '../../domain/sandbox/sandbox-state.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../domain/search/message-search.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { defaultIsolationFor, withIsolation } from '../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import { DEFAULT_ROUTER_URL } from '../../shared/build-settings.ts';
import { type CallsState, INITIAL_CALLS_STATE } from '../calls/calls-state.ts';
import type { PeerSource } from '../computers/peer-source.ts';
import { INITIAL_PEERS, type PeersState } from '../computers/peers-state.ts';
import type { HeldDecision } from '../decisions/decision-answers.ts';
import { INITIAL_ONBOARDING, type OnboardingState } from '../onboarding/onboarding-state.ts';
import type { ServerJobs } from '../schedules/server-jobs.ts';
import { DEFAULT_SETTINGS, type WindowSettings } from './default-settings.ts';
import { INITIAL_UI_STATE, type UiState } from './ui-state.ts';

type ByChat<Value> = Readonly<Record<string, Value>>;

export interface AppState extends CallsState {
  readonly remoteConnections: readonly RemoteConnectionInfo[];
  /** The account's other computers. */
  readonly peers: PeersState;
  /** What the applications of those know that may be driven from here, by device. */
  readonly sources: Readonly<Record<string, PeerSource>>;
  readonly auth: AuthState;
  readonly router: RouterStatus;
  /** Null until the router has told it, and after signing out. */
  readonly balance: RouterCredits | null;
  readonly models: readonly RouterModel[];
  readonly chats: readonly ChatRecord[];
  /** False until the list could be read: what is remembered of chats that it lacks must stay. */
  readonly chatsRead: boolean;
  /** Absent for a chat whose feed was never read. */
  readonly messages: ByChat<readonly MessageRecord[]>;
  /** Why the last reading of a feed failed. */
  readonly messageErrors: ByChat<string>;
  readonly subagents: ByChat<readonly SubagentRecord[]>;
  readonly subagentErrors: ByChat<string>;
  readonly queues: ByChat<MessageQueue>;
  readonly network: ByChat<ChatNetworkRetry>;
  readonly reconfiguring: ByChat<ReconfiguringPhase>;
  /** Null while the draft of a new task is shown. */
  readonly activeChatId: string | null;
  readonly draftSettings: TaskSettings;
  /** What the newest search in messages has found. */
  readonly messageHits: readonly MessageSearchHit[];
  readonly scheduledTasks: readonly ScheduledTask[];
  /** What the servers start by themselves, by connection; absent for one that has told nothing yet. */
  readonly serverJobs: Readonly<Record<string, ServerJobs>>;
  readonly decisions: DecisionsSnapshot;
  /** Answers that can still be taken back, or are on their way. */
  readonly decisionsHeld: readonly HeldDecision[];
  readonly sandbox: SandboxState;
  /** When that was told, which has run on since then; infinite before. */
  readonly sandboxToldAt: number;
  readonly hostPermissions: HostPermissions;
  readonly settings: WindowSettings;
  readonly onboarding: OnboardingState;
  readonly ui: UiState;
}

export const INITIAL_APP_STATE = Object.freeze<AppState>({
  remoteConnections: [],
  peers: INITIAL_PEERS,
  sources: {},
  auth: { kind: 'signed-out', routerUrl: DEFAULT_ROUTER_URL },
  router: { kind: 'online' },
  balance: null,
  models: [],
  chats: [],
  chatsRead: false,
  messages: {},
  messageErrors: {},
  subagents: {},
  subagentErrors: {},
  queues: {},
  network: {},
  reconfiguring: {},
  activeChatId: null,
  draftSettings: DEFAULT_SETTINGS.defaultTask,
  messageHits: [],
  scheduledTasks: [],
  serverJobs: {},
  decisions: EMPTY_DECISIONS,
  decisionsHeld: [],
  sandbox: { kind: 'idle' },
  sandboxToldAt: Number.POSITIVE_INFINITY,
  hostPermissions: NO_HOST_PERMISSIONS,
  settings: DEFAULT_SETTINGS,
  onboarding: INITIAL_ONBOARDING,
  ...INITIAL_CALLS_STATE,
  ui: INITIAL_UI_STATE,
});

/** `os` is the one on which tasks run; `language` holds until the user has chosen one. */
export function initialAppState(os: string, language = DEFAULT_SETTINGS.language): AppState {
  const { settings } = INITIAL_APP_STATE;
  // One object for both: start-up tells by it whether the user has touched the draft.
  const task = withIsolation(settings.defaultTask, defaultIsolationFor(os));
  return {
    ...INITIAL_APP_STATE,
    draftSettings: task,
    settings: { ...settings, language, defaultTask: task },
  };
}
