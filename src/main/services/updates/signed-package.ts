/**
 * A package on the update feed, and the proof that it comes from who made this application: a
 * signature over its name (which tells version and processor), its size and its digest.
 */
import { createHash, createPublicKey, sign, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { z } from 'zod';
import { type LinuxPackage, parseInstallerName } from '../../../domain/updates/release-feed.ts';
import { isNewerRelease } from '../../../domain/updates/release-version.ts';

const signedPackageSchema = z.object({
  name: z.string().max(200),
  size: z.int().positive(),
  sha512: z.string().regex(/^[0-9a-f]{128}$/),
  /** In base64. */
  signature: z.string().max(200),
});

export type SignedPackage = z.infer<typeof signedPackageSchema>;
type PackageFacts = Omit<SignedPackage, 'signature'>;

/** The list of the newest packages, on the feed under this name. */
export const UPDATE_LIST = 'updates.json';

export const updateListSchema = z.object({ packages: z.array(signedPackageSchema).max(32) });

export function signPackage(facts: PackageFacts, privateKey: string): SignedPackage {
  return { ...facts, signature: sign(null, signedText(facts), privateKey).toString('base64') };
}

export function assertSigned(offered: SignedPackage, publicKey: string): void {
  const signature = Buffer.from(offered.signature, 'base64');
  if (!verify(null, signedText(offered), createPublicKey(publicKey), signature)) {
    throw new Error(`${offered.name} is not signed by the maker of this application`);
  }
}

export interface Installed {
  readonly key: string;
  readonly version: string;
  readonly arch: string;
}

/** Fails for all but a newer version of this application, for this computer and from its maker. */
export function updateKind(offered: SignedPackage, installed: Installed): LinuxPackage {
  assertSigned(offered, installed.key);
  const found = parseInstallerName(offered.name);
  const ext = found?.os === 'linux' && found.arch === installed.arch ? found.ext : undefined;
  const isNewer = found !== null && isNewerRelease(found.version, installed.version);
  if (!isNewer || (ext !== 'deb' && ext !== 'rpm')) {
    throw new Error(
      `${offered.name} is no update of version ${installed.version} on this computer`,
    );
  }
  return ext;
}

export async function assertContents(file: string, expected: PackageFacts): Promise<void> {
  const { size } = await stat(file);
  if (size !== expected.size) {
    throw new Error(`${expected.name} has ${size} bytes instead of ${expected.size}`);
  }
  if ((await sha512Of(file)) !== expected.sha512) {
    throw new Error(`${expected.name} is not what its maker has signed`);
  }
}

export async function sha512Of(file: string): Promise<string> {
  const hash = createHash('sha512');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

function signedText({ name, size, sha512 }: PackageFacts): Buffer {
  return Buffer.from(`tarn-verdal update\n${name}\n${size}\n${sha512}\n`);
}
