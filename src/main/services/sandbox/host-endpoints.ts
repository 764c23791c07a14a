/** The services of this computer as an environment uses them, with tokens that end with it. */
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { HostServiceRoute } from './sandbox-driver.ts';

export interface RelayEndpoint extends HostServiceRoute {
  /** A token for one environment, which its engine sends behind the prefix of sandbox keys. */
  issue(): string;
  revoke(token: string): void;
}

export interface EgressEndpoint extends HostServiceRoute {
  /** Lets out what the task's settings allow, for whoever presents the token. */
  register(token: string, settings: TaskSettings): void;
  /** Cuts what is still open with the token. */
  unregister(token: string): void;
}

export interface BridgeEndpoint extends HostServiceRoute {
  /** Without a path. */
  readonly url: string;
  issueSessionToken(sessionKey: string): string;
  revokeSessionToken(sessionKey: string): void;
  /** Leave was given for this shell line. */
  allowCommand(line: string): void;
  /** Where the agents work that call the tools of this session. Fails when the engine doesn't tell. */
  folderOf(toolSession: string): Promise<string>;
}
