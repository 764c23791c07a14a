/**
 * What each port method takes and answers, in one file for each family. The main process's handlers
 * and the pages' calls are both checked against it.
 */
import type { PortFamilyName, PortMethodOf } from '../../shared/ports-api.ts';
import type { AgentContract } from './contracts/agent.ts';
import type { AgentBrowserContract } from './contracts/agent-browser.ts';
import type { AuthContract } from './contracts/auth.ts';
import type { BalanceContract } from './contracts/balance.ts';
import type { CatalogContract } from './contracts/catalog.ts';
import type { DecisionsContract } from './contracts/decisions.ts';
import type { FilesContract } from './contracts/files.ts';
import type { FoldersContract } from './contracts/folders.ts';
import type { GitContract } from './contracts/git.ts';
import type { MemoryContract } from './contracts/memory.ts';
import type { OnboardingContract } from './contracts/onboarding.ts';
import type { RemoteContract } from './contracts/remote.ts';
import type { RemoteControlContract } from './contracts/remote-control.ts';
import type { SandboxContract } from './contracts/sandbox.ts';
import type { ScheduledContract } from './contracts/scheduled.ts';
import type { ServersContract } from './contracts/servers.ts';
import type { SettingsContract } from './contracts/settings.ts';
import type { SkillsContract } from './contracts/skills.ts';
import type { TerminalContract } from './contracts/terminal.ts';
import type { TranscriptionContract } from './contracts/transcription.ts';
import type { UpdateContract } from './contracts/update.ts';
import type { UsageContract } from './contracts/usage.ts';

/** No method of a page may be missing here. */
type Complete = {
  readonly [Family in PortFamilyName]: { readonly [Method in PortMethodOf<Family>]: Call };
};

interface Contract extends Complete {
  readonly agent: AgentContract;
  readonly agentBrowser: AgentBrowserContract;
  readonly auth: AuthContract;
  readonly balance: BalanceContract;
  readonly catalog: CatalogContract;
  readonly decisions: DecisionsContract;
  readonly files: FilesContract;
  readonly folders: FoldersContract;
  readonly git: GitContract;
  readonly onboarding: OnboardingContract;
  readonly memory: MemoryContract;
  readonly remote: RemoteContract;
  readonly remoteControl: RemoteControlContract;
  readonly sandbox: SandboxContract;
  readonly scheduled: ScheduledContract;
  readonly servers: ServersContract;
  readonly settings: SettingsContract;
  readonly skills: SkillsContract;
  readonly terminal: TerminalContract;
  readonly transcription: TranscriptionContract;
  readonly update: UpdateContract;
  readonly usage: UsageContract;
}

type Call = (...args: never[]) => unknown;
type CallOf<Family extends PortFamilyName, Method> = Method extends keyof Contract[Family]
  ? Contract[Family][Method]
  : never;
type ArgumentsOf<Method> = Method extends Call ? Parameters<Method> : never;
type AnswerOf<Method> = Method extends Call ? ReturnType<Method> : never;

export type PortArgumentsOf<Family extends PortFamilyName, Method> = ArgumentsOf<
  CallOf<Family, Method>
>;
export type PortAnswerOf<Family extends PortFamilyName, Method> = AnswerOf<CallOf<Family, Method>>;

/** A family as its callers see it. */
export type PortClient<Family extends PortFamilyName> = {
  readonly [Method in PortMethodOf<Family>]: (
    ...args: PortArgumentsOf<Family, Method>
  ) => Promise<PortAnswerOf<Family, Method>>;
};
