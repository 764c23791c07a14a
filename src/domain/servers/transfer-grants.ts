/** Folders of this computer that the user lets go to a server, and what a copy of them leaves out. */
import { z } from 'zod';
import { transferDigestSchema, transferIdSchema } from './transfer-manifest.ts';

/** The user's leave to copy one folder to one project of a server. */
export const transferGrantSchema = z.strictObject({
  id: transferIdSchema,
  connectionId: transferIdSchema,
  projectId: transferIdSchema,
  /** The name of the folder. */
  label: z.string(),
  /** By then the folder has to be on its way. */
  expiresAt: z.int(),
  state: z.enum(['granted', 'published', 'revoked']),
  files: z.int().min(0),
  bytes: z.int().min(0),
  /** The first paths that stay on this computer. */
  excluded: z.array(z.string()).readonly(),
  /** Null as long as no copy was made. */
  manifestDigest: transferDigestSchema.nullable(),
});
export type TransferGrant = Readonly<z.infer<typeof transferGrantSchema>>;

/** Begins the names of what the application itself writes beside the user's files. */
const OWN_FILE = '.tarn-';
/** What is made anew on the server, or is nobody else's business. */
const EXCLUDED = [
  /^\.(?:git|tmp|ssh|aws|azure|gnupg|kube|docker|config|npmrc|pypirc|netrc)$/i,
  /^node_modules$/i,
  /^\.env(?:\..*)?$/is,
  /^id_(?:rsa|ed25519|ecdsa)$/i,
  /^(?:credentials|secrets?)(?:\..*)?$/is,
  /\.(?:pem|key|p12|pfx)$/i,
];

/** Whether a copy leaves out whatever has that name, a folder with all that is in it. */
export function excludedName(name: string): boolean {
  return name.startsWith(OWN_FILE) || EXCLUDED.some(pattern => pattern.test(name));
}
