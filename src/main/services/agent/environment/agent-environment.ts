/** The one environment in which the chats of this computer work: who may have it, its start and its end. */
import type { ChatRecord } from '../../../../domain/chat-records.ts';
import type { TaskSettings } from '../../../../domain/task-settings.ts';
import { notAvailable } from '../../../core/not-available.ts';
import type { LanguageServerInventory } from '../../opencode/language-servers/language-server-inventory.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../approvals/agent-approvals.ts';
import type { AgentEvents } from '../events/agent-events.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

export interface IdleSession {
  readonly env: RunningEnvironment;
  readonly sid: string;
  /** The chat's folder, as the engine sees it. */
  readonly directory: string;
}

export class AgentEnvironment {
  constructor(
    _context: AgentContext,
    _prompt: AgentPrompt,
    _sessions: AgentSessions,
    _approvals: AgentApprovals,
    _events: AgentEvents,
  ) {}

  /** Tasks with equal keys can share an environment. */
  keyOf(_settings: TaskSettings, _project: string | null): string {
    throw notAvailable('agent environment');
  }

  /** Whether the environment was started with the task's model, and the model can be used. */
  hasModel(_env: RunningEnvironment, _settings: TaskSettings): boolean {
    throw notAvailable('agent environment');
  }

  /** Throws when the chat would take the environment from another one that works in it. */
  assertEnvironmentFor(_chat: ChatRecord): void {
    throw notAvailable('agent environment');
  }

  /** The environment for these settings, started when need be. */
  async ensure(_settings: TaskSettings, _forChat?: string): Promise<RunningEnvironment> {
    throw notAvailable('agent environment');
  }

  /** For operations on the chat's session that must not meet a running turn. */
  async idleSession(_chatId: string): Promise<IdleSession> {
    throw notAvailable('agent environment');
  }

  isStarting(): boolean {
    throw notAvailable('agent environment');
  }

  /** Ends the environment, also one that is still starting. The chat to keep doesn't fail with it. */
  async teardown(_keep?: string): Promise<void> {
    throw notAvailable('agent environment');
  }

  /** Which language servers the host has. */
  languageInventory(): LanguageServerInventory {
    throw notAvailable('agent environment');
  }

  /** Lets a running environment follow other settings. */
  async applyLive(
    _env: RunningEnvironment,
    _settings: TaskSettings,
    _chatId?: string,
  ): Promise<void> {
    throw notAvailable('agent environment');
  }

  /** Takes a connector's tools from all chats, as long as that is still wanted. */
  async disconnectConnector(
    _connectorId: string,
    _stillRequested: () => boolean = () => true,
  ): Promise<void> {
    throw notAvailable('agent environment');
  }
}
