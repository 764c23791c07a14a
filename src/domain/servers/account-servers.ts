/** The servers that belong to the user's account, wherever they were added. */
import { z } from 'zod';
import { REMOTE_SERVER_ADDRESS_MAX } from './server-address.ts';

export const accountServerSchema = z
  .strictObject({
    id: z.uuid(),
    name: z.string().min(1).max(80),
    address: z.string().max(REMOTE_SERVER_ADDRESS_MAX),
    certificateSha256: z.string().regex(/^[0-9a-f]{64}$/),
    /** Of the server's own router key. */
    keyId: z.uuid(),
    ready: z.literal(true),
    /** Set when it is the account's cloud workspace. */
    workspaceId: z.uuid().exactOptional(),
  })
  .readonly();
export type AccountServer = z.infer<typeof accountServerSchema>;

/** The one server that the account's router runs for the user. */
export const cloudWorkspaceSchema = z
  .strictObject({
    id: z.uuid(),
    state: z.enum(['creating', 'running', 'sleeping', 'waking', 'deleting', 'failed']),
    domain: z.string().min(1).max(253),
    address: z.string().max(REMOTE_SERVER_ADDRESS_MAX),
    serverId: z.uuid().exactOptional(),
    createdAt: z.number(),
  })
  .readonly();
export type CloudWorkspace = z.infer<typeof cloudWorkspaceSchema>;
