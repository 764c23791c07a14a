/** How folders travel to managed servers: a list of their files, and each content under its digest. */
import { z } from 'zod';
import { WINDOWS_RESERVED_NAME } from '../files/file-names.ts';

export const TRANSFER_BLOCK_BYTES_MAX = 100 * 1024 ** 2;
export const TRANSFER_SNAPSHOT_BYTES_MAX = 2 * 1024 ** 3;
export const TRANSFER_FILES_MAX = 100_000;

export const transferIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/);
/** The SHA-256 of a content. */
export const transferDigestSchema = z.string().regex(/^[0-9a-f]{64}$/);
/** Relative, with "/" between its parts, and possible on every system. */
export const transferPathSchema = z.string().min(1).max(1024).refine(isTransferPath);

export const transferFileSchema = z
  .strictObject({
    path: transferPathSchema,
    digest: transferDigestSchema,
    bytes: z.int().min(0).max(TRANSFER_BLOCK_BYTES_MAX),
    executable: z.boolean(),
  })
  .readonly();
export type TransferFile = z.infer<typeof transferFileSchema>;

export const transferManifestSchema = z
  .strictObject({
    version: z.literal(1),
    files: z.array(transferFileSchema).max(TRANSFER_FILES_MAX).readonly(),
  })
  .readonly()
  .superRefine(({ files }, context) => {
    for (const issue of manifestIssues(files)) context.addIssue(issue);
  });
export type TransferManifest = z.infer<typeof transferManifestSchema>;

/** Two orders of the same files would make two manifests of them. */
export function inManifestOrder(files: readonly TransferFile[]): TransferFile[] {
  const order = new Intl.Collator('en');
  return files
    .map(({ path, digest, bytes, executable }) => ({ path, digest, bytes, executable }))
    .sort((a, b) => order.compare(a.path, b.path));
}

/** The text whose SHA-256 names the manifest, whatever the order in which its files were found. */
export function manifestText({ files }: Pick<TransferManifest, 'files'>): string {
  return JSON.stringify({ version: 1, files: inManifestOrder(files) });
}

function isTransferPath(path: string): boolean {
  return (
    path.isWellFormed() &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
    !/[\\:\u0000-\u001f\u007f]/.test(path) &&
    path.split('/').every(part => !/^$|[. ]$/.test(part) && !WINDOWS_RESERVED_NAME.test(part))
  );
}

function* manifestIssues(files: readonly TransferFile[]): Generator<string> {
  const sizes = new Map<string, number>();
  const paths = new Set<string>();
  let total = 0;
  for (const { path, digest, bytes } of files) {
    if ((sizes.get(digest) ?? bytes) !== bytes) yield 'digest-size-mismatch';
    sizes.set(digest, bytes);
    const folded = foldedPath(path);
    if (paths.has(folded)) yield 'path-case-collision';
    paths.add(folded);
    if (isGitInternal(path)) yield 'git-internals-forbidden';
    total += bytes;
  }
  const folders = new Set([...paths].flatMap(foldersOf));
  for (const path of paths) if (folders.has(path)) yield 'file-directory-collision';
  if (total > TRANSFER_SNAPSHOT_BYTES_MAX) yield 'snapshot-byte-limit';
}

/** Systems that ignore case or the form of accents would write both into one file. */
function foldedPath(path: string): string {
  return path.normalize('NFC').toLowerCase();
}

function foldersOf(path: string): string[] {
  const parts = path.split('/');
  return parts.slice(1).map((_, index) => parts.slice(0, index + 1).join('/'));
}

/**
 * Whether git would read its own settings from there, which name programs to run. On some systems
 * that folder answers to its short name as well, and to names with characters that nobody sees.
 */
function isGitInternal(path: string): boolean {
  if (path === '.gitmodules') return true;
  return path
    .split('/')
    .map(part => part.replace(/\p{Default_Ignorable_Code_Point}/gu, '').toLowerCase())
    .some(part => part === '.git' || part === 'git~1');
}
