/** What the main process tells the pages unasked, by the stream that an event belongs to. */

import type { AuthState } from '../account/auth-state.ts';
import type { BalanceSnapshot, RouterModel } from '../account/router-records.ts';
import type { AgentEvent } from '../agent/agent-events.ts';
import type { AgentTabEvent } from '../browser/agent-tab.ts';
import type { TranscriptionEvent } from '../calls/transcription-state.ts';
import type { RemoteControlEvent } from '../computers/remote-control.ts';
import type { DecisionsSnapshot } from '../decisions/decisions.ts';
import type { PreviewServer } from '../preview-servers/preview-server.ts';
import type { SandboxState } from '../sandbox/sandbox-state.ts';
import type { ScheduledEvent } from '../schedules/scheduled-tasks.ts';
import type { RemoteConnectionInfo } from '../servers/remote-connections.ts';
import type { TerminalEvent } from '../terminals/terminal-tab.ts';
import type { UpdateState } from '../updates/update-state.ts';

export type StreamEvent =
  | { readonly port: 'agent'; readonly event: AgentEvent }
  | { readonly port: 'agentBrowser'; readonly event: AgentTabEvent }
  | { readonly port: 'auth'; readonly state: AuthState }
  | { readonly port: 'balance'; readonly snapshot: BalanceSnapshot }
  /** A link that a page asked to open. */
  | { readonly port: 'browser'; readonly url: string }
  | { readonly port: 'catalog'; readonly models: readonly RouterModel[] }
  | { readonly port: 'decisions'; readonly snapshot: DecisionsSnapshot }
  /** The user clicked the notification of a chat. */
  | { readonly port: 'notify'; readonly chatId: string }
  | { readonly port: 'remote'; readonly connections: readonly RemoteConnectionInfo[] }
  | { readonly port: 'remoteControl'; readonly event: RemoteControlEvent }
  | { readonly port: 'sandbox'; readonly state: SandboxState }
  | { readonly port: 'scheduled'; readonly event: ScheduledEvent }
  | {
      readonly port: 'servers';
      readonly event: { readonly type: 'server.updated'; readonly server: PreviewServer };
    }
  | { readonly port: 'terminal'; readonly event: TerminalEvent }
  | { readonly port: 'transcription'; readonly event: TranscriptionEvent }
  | ({ readonly port: 'update' } & UpdateState);
