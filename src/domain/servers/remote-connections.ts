/** The user's servers on which agents can work: how they are added, and what is known of each. */
import { z } from 'zod';
import { parseServerAddress, REMOTE_SERVER_ADDRESS_MAX } from './server-address.ts';

const CA_PEM_MAX = 32 * 1024;
/** Whether each block is a certificate shows when the server is saved. */
const CERTIFICATES = /^-----BEGIN CERTIFICATE-----[\s\S]*-----END CERTIFICATE-----\s*$/;

/**
 * "opencode": the engine itself, connected directly. "supervisor": a program that runs one isolated
 * engine for each task. "cloud": a region of the managed cloud, which works as a supervisor does.
 */
export const connectionKindSchema = z.enum(['opencode', 'supervisor', 'cloud']);
export type ConnectionKind = z.infer<typeof connectionKindSchema>;

/** Whether a server that is connected directly may use the models of the account. */
export const remoteRouterStateSchema = z
  .strictObject({
    status: z.enum(['unlinked', 'authorizing', 'linked', 'expired', 'error']),
    routerUrl: z.url().max(2048),
    user: z.strictObject({ name: z.string().max(512), email: z.string().max(512) }).nullable(),
    error: z.string().max(256).nullable(),
  })
  .readonly();
export type RemoteRouterState = z.infer<typeof remoteRouterStateSchema>;

/** What is saved of a server beside its password. */
export const connectionMetadataSchema = z
  .strictObject({
    id: z.string().regex(/^[0-9a-f]{24}$/),
    name: z.string().max(100),
    address: z.string().max(REMOTE_SERVER_ADDRESS_MAX),
    username: z.string().max(128),
    kind: connectionKindSchema,
    status: z.enum(['disconnected', 'connecting', 'connected', 'incompatible', 'error']),
    /** The version of the engine, as the server last told it. */
    version: z.string().max(100).nullable(),
    /** How it keeps its tasks apart; "unverified" where they share the rights of one user. */
    isolation: z.enum(['unverified', 'bubblewrap', 'firecracker']),
    /** The code of the last attempt to connect that failed. */
    error: z.string().max(256).nullable(),
    cloudRegion: z.string().max(100).exactOptional(),
    router: remoteRouterStateSchema.exactOptional(),
    /** Set on the server of the account's cloud workspace. */
    managed: z.literal('tarn-cloud').exactOptional(),
  })
  .readonly();
export type ConnectionMetadata = z.infer<typeof connectionMetadataSchema>;

/** "custom" once the user has named it. */
export type NameSource = 'automatic' | 'custom';

export type RemoteConnectionInfo = ConnectionMetadata & { readonly nameSource?: NameSource };

/** A server as the user adds it. */
export const remoteConnectionInputSchema = z
  .strictObject({
    managed: z.literal('tarn-cloud').exactOptional(),
    name: z.string().trim().min(1).max(100),
    address: z.string().transform((text, context) => {
      const server = parseServerAddress(text);
      if (server) return server.address;
      context.addIssue('HTTPS or a local authenticated tunnel is required');
      return z.NEVER;
    }),
    username: z
      .string()
      .min(1)
      .max(128)
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
      .regex(/^[^:\u0000-\u001f\u007f]*$/),
    password: z
      .string()
      .min(1)
      .max(4096)
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
      .regex(/^[^\u0000\r\n]*$/),
    kind: connectionKindSchema,
    /** Take the place of the certificates that this computer trusts. */
    caPem: z.string().max(CA_PEM_MAX).regex(CERTIFICATES).exactOptional(),
  })
  .readonly();
export type RemoteConnectionInput = z.infer<typeof remoteConnectionInputSchema>;
