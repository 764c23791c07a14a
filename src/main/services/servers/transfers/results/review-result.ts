/**
 * Compares three states of a folder: as it was copied to a server, as a task there has left it, and as
 * the user has it by now. Nothing changes in it; what would come into it is kept ready.
 */
import { hash, randomBytes } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import {
  type ReviewFile,
  resultReviewSchema,
} from '../../../../../domain/servers/result-reviews.ts';
import {
  type TransferFile,
  type TransferManifest,
  transferDigestSchema,
  transferManifestSchema,
} from '../../../../../domain/servers/transfer-manifest.ts';
import { eachContent } from '../content-lanes.ts';
import { holdRoot, type StoredTransferGrant } from '../granted-folder.ts';
import type { ResultSource } from '../managed-transfers.ts';
import type { StagedBlocks } from '../staged-blocks.ts';
import { folded, LocalFiles, repeated } from './local-files.ts';
import { mergeTransferText } from './merge-text.ts';
import { decideTransferMerge, type FileVersion } from './merge-versions.ts';

export const storedReviewSchema = z
  .strictObject({
    public: resultReviewSchema,
    result: transferManifestSchema,
    /** By its path, what each file holds once the result is applied; null for one that goes. */
    desired: z.record(z.string(), transferDigestSchema.nullable()),
    desiredExecutable: z.record(z.string(), z.boolean().nullable()),
  })
  .readonly();
export type StoredResultReview = z.infer<typeof storedReviewSchema>;

export interface ReviewOptions {
  readonly blocks: StagedBlocks;
  /** Fails when the user has withdrawn the folder. */
  readonly assertAllowed: () => void;
}

interface Reviewed {
  readonly file: ReviewFile;
  /** Undefined for a conflict. */
  readonly desired?: FileVersion;
}

const NO_FILE: FileVersion = { digest: null, executable: null };

export async function reviewResult(
  grant: StoredTransferGrant,
  source: ResultSource,
  { blocks, assertAllowed }: ReviewOptions,
): Promise<StoredResultReview> {
  const { baseline } = grant;
  if (grant.public.state !== 'published' || !baseline) {
    throw new VerdalError('published-transfer-required');
  }
  await using root = await holdRoot(grant);
  if (source.baseDigest !== grant.public.manifestDigest) {
    throw new VerdalError('result-input-lineage-mismatch');
  }
  const result = transferManifestSchema.parse(source.manifest);
  await fetchContents(result, source, { blocks, assertAllowed });

  const [before, after] = [byPath(baseline), byPath(result)];
  const paths = [...new Set([...before.keys(), ...after.keys()])].sort();
  const colliding = repeated(paths.map(folded));
  const local = new LocalFiles(root);
  const reviewed = await eachContent(paths, sizeOf, review);
  const desired = reviewed.flatMap(({ file, desired: version }) =>
    version ? [{ path: file.path, ...version }] : [],
  );
  return {
    public: {
      id: `rr_${randomBytes(16).toString('hex')}`,
      grantId: grant.public.id,
      createdAt: Date.now(),
      files: reviewed.map(({ file }) => file),
      state: 'review',
      executableMode: process.platform === 'win32' ? 'unsupported' : 'posix',
    },
    result,
    desired: Object.fromEntries(desired.map(({ path, digest }) => [path, digest])),
    desiredExecutable: Object.fromEntries(
      desired.map(({ path, executable }) => [path, executable]),
    ),
  };

  function sizeOf(path: string): number {
    return Math.max(before.get(path)?.bytes ?? 0, after.get(path)?.bytes ?? 0);
  }

  async function review(path: string): Promise<Reviewed> {
    assertAllowed();
    const base = versionOf(before.get(path));
    const remote = versionOf(after.get(path));
    const found = await local.read(path);
    const content = found === 'folder' ? null : found;
    const digest = content && hash('sha256', content.bytes);
    const here = content ? { digest, executable: content.executable } : NO_FILE;
    if (content && digest) await blocks.write(digest, content.bytes);
    const versions = {
      ...{ path, base: base.digest, local: here.digest, remote: remote.digest },
      ...{ baseExecutable: base.executable, localExecutable: here.executable },
      remoteExecutable: remote.executable,
    };
    const conflict = (reason: string) => ({
      file: { ...versions, disposition: 'conflict', reason } as const,
    });

    if (found === 'folder' && remote.digest !== null) return conflict('local-folder-in-its-place');
    const decision = decideTransferMerge(base, here, remote, colliding.has(folded(path)));
    if (decision.kind === 'conflict') return conflict(decision.reason);
    if (decision.kind === 'reuse') {
      const { disposition, version } = decision;
      return { file: { ...versions, disposition, reason: null }, desired: version };
    }
    const merged = await mergeTransferText(
      await blocks.read(decision.base),
      content?.bytes ?? new Uint8Array(),
      await blocks.read(decision.remote),
    );
    if ('reason' in merged) return conflict(merged.reason);
    const bytes = Buffer.from(merged.text);
    const desired = { digest: hash('sha256', bytes), executable: decision.executable };
    await blocks.write(desired.digest, bytes);
    return { file: { ...versions, disposition: 'merge', reason: null }, desired };
  }
}

/** Each content comes once, and not at all when it is here already. */
async function fetchContents(
  { files }: TransferManifest,
  source: ResultSource,
  { blocks, assertAllowed }: ReviewOptions,
): Promise<void> {
  const contents = new Map(files.map(file => [file.digest, file]));
  await eachContent(
    [...contents.values()],
    ({ bytes }) => bytes,
    async ({ digest, bytes: length }) => {
      assertAllowed();
      if ((await blocks.sizeOf(digest)) === length) return;
      const bytes = await source.readBlock(digest);
      assertAllowed();
      if (bytes.length !== length || hash('sha256', bytes) !== digest) {
        throw new VerdalError('remote-result-block-mismatch');
      }
      await blocks.write(digest, bytes);
    },
  );
}

function byPath({ files }: TransferManifest): ReadonlyMap<string, TransferFile> {
  return new Map(files.map(file => [file.path, file]));
}

function versionOf(file: TransferFile | undefined): FileVersion {
  if (!file) return NO_FILE;
  return { digest: file.digest, executable: process.platform !== 'win32' && file.executable };
}
