import type { Account, AccountData } from '../core/account/account.ts';
import type { LocalAgent } from '../core/agent/local-agent.ts';
import type { Chats } from '../core/chats/create-chats.ts';
import type { Files } from '../core/files/create-files.ts';
import type { HostServices } from '../core/host-services/host-services.ts';
import type { Profile } from '../core/open-profile.ts';
import type { Sandbox } from '../core/sandbox/create-sandbox.ts';
import type { SaveSettings } from '../core/settings/settings-saver.ts';
import type { Gates } from './gates/gates.ts';

/** What the port families are given: every service that a page can reach. */
export interface PortContext extends Profile, Files, AccountData, Sandbox {
  readonly saveSettings: SaveSettings;
  readonly account: Account;
  readonly hostServices: HostServices;
  readonly agent: LocalAgent;
  readonly chats: Chats;
  readonly gates: Gates;
}

export type PortHandler = (...args: never[]) => Promise<unknown>;

/** Builds the handlers of one family, each under its full name: "update.state". */
export type PortFamily = (context: PortContext) => Readonly<Record<string, PortHandler>>;
