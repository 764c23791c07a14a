/** The tool servers that other agent applications on this computer know, and what we make of them. */

export type ImportSource = 'claude-code' | 'claude-desktop' | 'codex';

/** A server that this application runs or reaches as the other one does. It may hold secrets. */
export type HostedServer = HostedCommand | HostedAddress;

export interface HostedCommand {
  readonly transport: 'stdio';
  readonly command: string;
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string>>;
  readonly cwd?: string;
}

export interface HostedAddress {
  readonly transport: 'http' | 'sse';
  /** Without user and password; its query may hold a key. */
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface ConnectorImportItem {
  /** Finds the same definition again in the other application's file. */
  readonly key: string;
  readonly source: ImportSource;
  readonly name: string;
  readonly kind: 'catalog' | 'hosted' | 'url' | 'unsupported';
  readonly catalogId?: string;
  readonly hasKey?: boolean;
  readonly hosted?: 'command' | 'http';
  readonly url?: string;
  /** A variable that it needs is not set, or it can't be read. */
  readonly problem?: 'env' | 'invalid';
  /** Under which a hosted one is connected, each time the same. */
  readonly connectorId?: string;
}

/** What pages see: no command, variable, header or key. */
export interface ConnectorImports {
  readonly sources: readonly {
    readonly source: ImportSource;
    readonly status: 'found' | 'missing' | 'unreadable';
  }[];
  readonly items: readonly ConnectorImportItem[];
}

/** The maps go by the item's key, and stay in the main process. */
export interface ConnectorImportScan {
  readonly scan: ConnectorImports;
  readonly apiKeys: ReadonlyMap<string, string>;
  readonly servers: ReadonlyMap<string, HostedServer>;
}
