/** What this computer's owner lets the account's other devices do here. */
import { ownValue } from '../../shared/unknown-values.ts';
import type { PeerLevel, RemoteControlPolicy } from './policy-schema.ts';

export type { PeerLevel, RemoteControlPolicy, RemoteControlPolicyPatch } from './policy-schema.ts';

export const DEFAULT_REMOTE_CONTROL_POLICY: RemoteControlPolicy = Object.freeze({
  desktopActions: false,
  keepAwake: true,
  webApprovals: false,
  levels: Object.freeze({}),
  blocked: Object.freeze([]),
});

/** Undefined for a blocked device, whatever level it was given. */
export function peerLevel(policy: RemoteControlPolicy, device: string): PeerLevel | undefined {
  if (policy.blocked.includes(device)) return undefined;
  return ownValue(policy.levels, device) ?? 'drive';
}
