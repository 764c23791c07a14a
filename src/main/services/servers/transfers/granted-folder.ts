/** The folders that the user lets go to servers, and to which results come back. */
import { realpath, stat } from 'node:fs/promises';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { transferGrantSchema } from '../../../../domain/servers/transfer-grants.ts';
import { transferManifestSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { type HeldFolder, holdFolder } from '../../files/held-folder.ts';

export const storedGrantSchema = z.strictObject({
  public: transferGrantSchema,
  root: z.string().min(1),
  /** The numbers of the folder on its disk. */
  rootDev: z.string(),
  rootIno: z.string(),
  /** What was copied. */
  baseline: transferManifestSchema.nullable(),
});
export type StoredTransferGrant = z.infer<typeof storedGrantSchema>;

export type GrantedFolder = Pick<StoredTransferGrant, 'root' | 'rootDev' | 'rootIno'>;

/** Fails when the folder is no longer the one that was chosen. */
export async function holdRoot({ root, rootDev, rootIno }: GrantedFolder): Promise<HeldFolder> {
  const changed = (): never => {
    throw new VerdalError('transfer-root-changed');
  };
  const folder = await holdFolder(root).catch(changed);
  const { dev, ino } = await stat(folder.path, { bigint: true });
  const isSame = String(dev) === rootDev && String(ino) === rootIno;
  if (isSame && (await realpath(root).catch(() => null)) === root) return folder;
  await folder[Symbol.asyncDispose]();
  return changed();
}
