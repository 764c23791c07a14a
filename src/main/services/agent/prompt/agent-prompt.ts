/** What goes to the engine with every message, and the folder of the chat that it works in. */
import type { ChatRecord } from '../../../../domain/chat-records.ts';
import type { RouterModel } from '../../../../domain/router-records.ts';
import { notAvailable } from '../../../core/not-available.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { AttachmentParts, PromptAttachment } from './prompt-parts.ts';

export interface RequestSettings {
  readonly model: { readonly providerID: string; readonly modelID: string };
  /** The engine's name of the agent. */
  readonly agent: string;
  /** The reasoning effort. */
  readonly variant?: string;
}

export class AgentPrompt {
  constructor(_context: AgentContext) {}

  /** The facts of the chat as they are now. The directory is that of `directoryOf`. */
  async systemPromptFor(_chat: ChatRecord, _directory: string): Promise<string> {
    throw notAvailable('agent prompt');
  }

  /** The chat's folder as the engine sees it. The first time, it is made and gets its skills. */
  async directoryOf(_env: RunningEnvironment, _chatId: string, _create = true): Promise<string> {
    throw notAvailable('agent prompt');
  }

  promptSettings(_chat: ChatRecord): RequestSettings {
    throw notAvailable('agent prompt');
  }

  async attachmentParts(
    _driver: SandboxDriver,
    _directory: string,
    _attachments: readonly PromptAttachment[],
    _model: RouterModel | null,
  ): Promise<AttachmentParts> {
    throw notAvailable('agent prompt');
  }

  /** Gives the names of the folders that were left out because they can be built again. */
  async copyForkFolder(
    _env: RunningEnvironment,
    _from: string,
    _to: string,
    _directory: string,
  ): Promise<readonly string[]> {
    throw notAvailable('agent prompt');
  }
}
