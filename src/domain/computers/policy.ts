/** What this computer's owner lets the account's other devices do here. */
import { z } from 'zod';
import { ownValue } from '../../shared/unknown-values.ts';
import { PEER_DEVICE_ID_PATTERN } from './devices.ts';

const BLOCKED_MAX = 64;

const deviceId = z.string().regex(PEER_DEVICE_ID_PATTERN);

/** "view" may watch, "drive" may do whatever the user may. */
const peerLevelSchema = z.enum(['view', 'drive']);
export type PeerLevel = z.infer<typeof peerLevelSchema>;

const fields = {
  /** Controlling computers may answer permission requests for actions outside the sandbox. */
  desktopActions: z.boolean(),
  /** The computer stays awake while a task runs. */
  keepAwake: z.boolean(),
  /** Web clients may approve actions outside the sandbox, each with an authenticator code. */
  webApprovals: z.boolean(),
  levels: z.record(deviceId, peerLevelSchema).readonly(),
  blocked: z.array(deviceId).max(BLOCKED_MAX).readonly(),
};

/** Reads a stored policy; those of earlier versions don't know web approvals. */
export const policySchema = z
  .object({ ...fields, webApprovals: fields.webApprovals.default(false) })
  .readonly();
export type RemoteControlPolicy = z.infer<typeof policySchema>;

export const policyPatchSchema = z.strictObject(fields).partial().readonly();
export type RemoteControlPolicyPatch = z.infer<typeof policyPatchSchema>;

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
