import type { Account, AccountData } from '../core/account/account.ts';
import type { LocalAgent } from '../core/agent/local-agent.ts';
import type { Chats } from '../core/chats/create-chats.ts';
import type { HostServices } from '../core/host-services/host-services.ts';
import type { Sandbox } from '../core/sandbox/create-sandbox.ts';
import type { SaveSettings } from '../core/settings/settings-saver.ts';
import type { SettingsService } from '../core/settings/settings-service.ts';
import type { ShellPlatform } from '../core/shell-platform.ts';
import type { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import type { FileAccess } from '../services/files/file-access.ts';
import type { FolderGrants } from '../services/files/folder-grants.ts';
import type { Previews } from '../services/previews/previews.ts';
import type { Store } from '../services/store/store.ts';
import type { Gates } from './gates/gates.ts';

/** What the port families are given: every service that a page can reach. */
export interface PortContext extends AccountData, Sandbox {
  readonly platform: ShellPlatform;
  readonly store: Store;
  readonly settings: SettingsService;
  readonly saveSettings: SaveSettings;
  readonly account: Account;
  readonly hostServices: HostServices;
  readonly agent: LocalAgent;
  readonly chats: Chats;
  readonly grants: FolderGrants;
  readonly attachmentRegistry: AttachmentRegistry;
  readonly access: FileAccess;
  readonly previews: Previews;
  readonly gates: Gates;
  /** The folder of the opened profile. */
  readonly userData: string;
  /** Who makes the running call: a window's id, or "window" for the application itself. */
  caller(): string;
}

export type PortHandler = (...args: never[]) => Promise<unknown>;

/** Builds the handlers of one family, each under its full name: "update.state". */
export type PortFamily = (context: PortContext) => Readonly<Record<string, PortHandler>>;
