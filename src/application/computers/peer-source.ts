/** What the application of another computer knows, as far as the lists of this window show it. */
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../domain/search/message-search.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';

export interface PeerSource {
  readonly tasks: readonly ScheduledTask[];
  readonly servers: readonly RemoteConnectionInfo[];
  /** For the newest search in messages; empty without one. */
  readonly hits: readonly MessageSearchHit[];
}

export const EMPTY_PEER_SOURCE: PeerSource = Object.freeze({ tasks: [], servers: [], hits: [] });

/** Tells a scheduled task of another computer from those of this one. */
export function peerTaskKey(deviceId: string, taskId: string): string {
  return `${deviceId}:${taskId}`;
}
