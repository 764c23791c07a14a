/** What is kept sealed of a server. */
import { z } from 'zod';

const cloudGrantContextSchema = z
  .strictObject({
    region: z.string().min(1).max(100),
    /** The router that gave the grant. */
    issuer: z.url().max(2048),
    endpoint: z.url().max(2048).exactOptional(),
    /** The SHA-256 of the account's router key. */
    deviceFingerprint: z.string().regex(/^[0-9a-f]{64}$/),
    expiresAt: z.number(),
  })
  .readonly();
export type CloudGrantContext = z.infer<typeof cloudGrantContextSchema>;

export const remoteCredentialSchema = z
  .strictObject({
    /** In the cloud, the grant of the moment. */
    password: z.string().min(1).max(4096),
    caPem: z.string().max(32_768).exactOptional(),
    cloud: cloudGrantContextSchema.exactOptional(),
  })
  .readonly();
export type RemoteCredential = z.infer<typeof remoteCredentialSchema>;
