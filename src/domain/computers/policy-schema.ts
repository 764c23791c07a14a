/** Reads the policy, as it is stored and as a window changes it. */
import { z } from 'zod';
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
