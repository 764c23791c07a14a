/** What the connections need of the services that are built on them. */
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import type { RemoteRouterState } from '../../../../domain/servers/remote-connections.ts';
import type { ProjectLocation } from '../projects/project-records.ts';
import type { CloudGrantContext } from './credential.ts';

export const SERVER_BUSY = 'remote-router-server-busy';
/** The link of a server is whole again once its engine has been told anew of our router. */
export const REFRESHABLE: readonly string[] = ['remote-router-config-overridden', SERVER_BUSY];

/** Gives servers that are connected directly a router key of their own. */
export interface RouterLink {
  routerState(connectionId: string): Promise<RemoteRouterState>;
  linkRouter(connectionId: string): Promise<RemoteRouterState>;
  unlinkRouter(connectionId: string): Promise<RemoteRouterState>;
  refreshRouter(connectionId: string): Promise<RemoteRouterState>;
  /** Checks the link and changes nothing on the server. */
  restoreRouter(connectionId: string): Promise<RemoteRouterState>;
  cancelLinkRouter(connectionId: string): Promise<RemoteRouterState>;
  /** Fails unless the engine that serves the directory really uses this router. */
  verifyRuntime(connectionId: string, directory: string): Promise<void>;
  /** The same list until it is replaced by a newer one. */
  models(connectionId: string): readonly RouterModel[];
  /** Forgets the key here; the server keeps it and works on. */
  detachConnection(connectionId: string): Promise<void>;
  /** Fails with "remote-router-unlink-required" while it still holds a key for the server. */
  forgetConnection(connectionId: string): void;
  close(): void;
}

export interface ProjectFiles {
  list(connectionId: string): Promise<readonly ProjectLocation[]>;
}

export interface CloudGrant {
  readonly token: string;
  readonly expiresAt: number;
}

export type RenewCloudGrant = (context: CloudGrantContext) => Promise<CloudGrant>;
