import type { RemoteConnectionInfo } from '../../../../../domain/servers/remote-connections.ts';

/** False once the server was away: what was begun for it ends. */
export type IsCurrent = () => boolean;

/** One look at a server, for what is new there. */
export type Look = (server: RemoteConnectionInfo, isCurrent: IsCurrent) => Promise<void>;
