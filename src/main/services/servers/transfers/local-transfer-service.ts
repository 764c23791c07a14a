/**
 * Folders of this computer on their way to servers. The user's choice of a folder gives leave to copy
 * it, for a quarter of an hour; the copy then stays as it was taken until it has arrived.
 */
import { randomBytes } from 'node:crypto';
import { lstat, readdir, realpath, rm } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { TransferGrant } from '../../../../domain/servers/transfer-grants.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import type { Store } from '../../store/store.ts';
import { readStoredRows } from '../../store/stored-rows.ts';
import { eachContent } from './content-lanes.ts';
import { holdRoot, type StoredTransferGrant, storedGrantSchema } from './granted-folder.ts';
import type { TransferRemote } from './managed-transfers.ts';
import { TransferResults } from './results/transfer-results.ts';
import { snapshotFolder } from './snapshot-folder.ts';
import { manifestDigest, type SnapshotSource } from './snapshot-source.ts';
import { StagedBlocks } from './staged-blocks.ts';
import { StagingTurns } from './staging-turns.ts';

const SETTING = 'remoteTransferGrants';
const MAX_GRANTS = 64;
const GRANT_MS = 15 * 60_000;

export class LocalTransferService {
  readonly #store: Store;
  readonly #blocks: StagedBlocks;
  readonly #staging: StagingTurns;
  readonly #now: () => number;
  readonly #grants: Map<string, StoredTransferGrant>;
  /** One operation of a grant at a time. */
  readonly #queue = new SerialQueue();
  readonly #epochs = new OperationEpochs('local-transfer-operation-cancelled');
  /** What servers have made of the folders. */
  readonly results: TransferResults;

  constructor(store: Store, stagingFolder: string, now: () => number = Date.now) {
    this.#store = store;
    this.#now = now;
    this.#blocks = new StagedBlocks(join(stagingFolder, 'blocks'));
    this.#staging = new StagingTurns(async () => {
      await this.#blocks.retain(this.#liveDigests());
      await this.results.clearJournals(id => this.#isGranted(id));
      await removeForeignRepositories(stagingFolder);
    });
    const rows = readStoredRows(store, SETTING, storedGrantSchema, MAX_GRANTS);
    this.#grants = new Map(rows.map(row => [row.public.id, row]));
    this.results = new TransferResults({
      ...{ store, now, blocks: this.#blocks },
      journalFolder: join(stagingFolder, 'recovery'),
      grants: { get: id => this.#get(id), stage: (id, work) => this.#stage(id, work) },
    });
  }

  /** The user has just chosen the folder, or chose it earlier for the agent. */
  async grant(connectionId: string, projectId: string, folder: string): Promise<TransferGrant> {
    transferIdSchema.parse(connectionId);
    transferIdSchema.parse(projectId);
    const assertWanted = this.#epochs.capture(connectionId);
    this.#replaceable();
    const root = await realpath(folder);
    const found = await lstat(folder, { bigint: true });
    if (!found.isDirectory() || root !== resolve(folder)) {
      throw new VerdalError('transfer-root-link-refused');
    }
    assertWanted();
    const replaced = this.#replaceable();
    if (replaced) this.#grants.delete(replaced);
    const grant: TransferGrant = {
      id: `lt_${randomBytes(16).toString('hex')}`,
      connectionId,
      projectId,
      label: basename(root),
      expiresAt: this.#now() + GRANT_MS,
      state: 'granted',
      files: 0,
      bytes: 0,
      excluded: [],
      manifestDigest: null,
    };
    this.#keep({
      public: grant,
      root,
      rootDev: String(found.dev),
      rootIno: String(found.ino),
      baseline: null,
    });
    if (replaced) this.#staging.clear();
    return grant;
  }

  /** Copies the folder as it is now. */
  snapshot(id: string): Promise<TransferGrant> {
    return this.#stage(id, () => this.#snapshot(id));
  }

  /** The copy, for whoever brings it to that server. It stays the same however long that takes. */
  snapshotSource(id: string, connectionId: string): SnapshotSource {
    const { manifest, digest } = this.#copyFor(id, connectionId);
    const digests = new Set(manifest.files.map(file => file.digest));
    return {
      manifest,
      manifestDigest: digest,
      readBlock: async block => {
        if (this.#copyFor(id, connectionId).digest !== digest || !digests.has(block)) {
          throw new VerdalError('transfer-snapshot-required');
        }
        return this.#blocks.read(block);
      },
    };
  }

  /** Forgets a copy that has arrived, or never will. Settles when the room is free again. */
  async discardSnapshot(id: string): Promise<void> {
    if (this.#get(id).public.state !== 'granted') {
      throw new VerdalError('transfer-snapshot-still-owned');
    }
    this.#grants.delete(id);
    this.#save();
    await this.#staging.clear();
  }

  /** Brings the copy to a managed server, whole or not at all. */
  publish(id: string, connectionId: string, remote: TransferRemote): Promise<TransferGrant> {
    return this.#queue.run(id, async () => {
      const { projectId } = this.#getFresh(id).public;
      const { manifest, digest } = this.#copyFor(id, connectionId);
      const upload = transferIdSchema.parse((await remote.grant(projectId)).id);
      try {
        const contents = new Map(manifest.files.map(file => [file.digest, file]));
        await eachContent(
          [...contents.values()],
          ({ bytes }) => bytes,
          async (file, stopped) => {
            this.#getFresh(id);
            const bytes = await this.#blocks.read(file.digest);
            this.#getFresh(id);
            stopped.throwIfAborted();
            await remote.put(upload, file.digest, new Uint8Array(bytes));
          },
        );
        this.#getFresh(id);
        if ((await remote.commit(upload, manifest)) !== digest) {
          throw new VerdalError('published-manifest-mismatch');
        }
        return this.#change(this.#getFresh(id), { state: 'published' });
      } catch (error) {
        await remote.revoke(upload).catch(() => {});
        throw error;
      }
    });
  }

  /** Withdraws the user's leave. What has arrived on the server stays there. */
  revoke(id: string): void {
    this.#change(this.#get(id), { state: 'revoked' });
    this.#staging.clear();
  }

  list(): readonly TransferGrant[] {
    return [...this.#grants.values()].map(grant => grant.public);
  }

  forgetConnection(connectionId: string): void {
    this.#epochs.advance(connectionId);
    const before = this.#grants.size;
    for (const [id, grant] of this.#grants) {
      if (grant.public.connectionId === connectionId) this.#grants.delete(id);
    }
    if (this.#grants.size === before) return;
    this.#save();
    this.#staging.clear();
  }

  #stage<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
    return this.#queue.run(id, () => this.#staging.stage(work));
  }

  async #snapshot(id: string): Promise<TransferGrant> {
    await using root = await holdRoot(this.#getFresh(id));
    const { manifest, bytes, excluded } = await snapshotFolder(root, {
      assertAllowed: () => this.#getFresh(id),
      keep: (digest, content) => this.#blocks.write(digest, content),
    });
    // It may have been moved away meanwhile, and another one have taken its place.
    await using _unmoved = await holdRoot(this.#getFresh(id));
    return this.#change(
      { ...this.#getFresh(id), baseline: manifest },
      { files: manifest.files.length, bytes, excluded, manifestDigest: manifestDigest(manifest) },
    );
  }

  #get(id: string): StoredTransferGrant {
    const grant = this.#grants.get(id);
    if (grant && this.#isGranted(id)) return grant;
    throw new VerdalError('local-transfer-grant-expired');
  }

  #getFresh(id: string): StoredTransferGrant {
    const grant = this.#get(id);
    if (grant.public.expiresAt > this.#now()) return grant;
    throw new VerdalError('local-transfer-grant-expired');
  }

  #copyFor(id: string, connectionId: string) {
    const { public: grant, baseline } = this.#get(id);
    if (baseline && grant.manifestDigest !== null && grant.connectionId === connectionId) {
      return { manifest: baseline, digest: grant.manifestDigest };
    }
    throw new VerdalError('transfer-snapshot-required');
  }

  /** The grant that has to go for another one; undefined while there is room. */
  #replaceable(): string | undefined {
    if (this.#grants.size < MAX_GRANTS) return undefined;
    for (const [id, { public: grant, baseline }] of this.#grants) {
      const isUnused = grant.state === 'granted' && !baseline && grant.expiresAt <= this.#now();
      if (grant.state === 'revoked' || isUnused) return id;
    }
    throw new VerdalError('local-transfer-grant-limit');
  }

  #isGranted(id: string): boolean {
    const grant = this.#grants.get(id);
    return grant !== undefined && grant.public.state !== 'revoked';
  }

  #liveDigests(): ReadonlySet<string> {
    const live = new Set(this.results.liveDigests(id => this.#isGranted(id)));
    for (const { public: grant, baseline } of this.#grants.values()) {
      if (grant.state === 'revoked') continue;
      for (const { digest } of baseline?.files ?? []) live.add(digest);
    }
    return live;
  }

  #change(grant: StoredTransferGrant, fields: Partial<TransferGrant>): TransferGrant {
    const changed = { ...grant, public: { ...grant.public, ...fields } };
    this.#keep(changed);
    return changed.public;
  }

  #keep(grant: StoredTransferGrant): void {
    this.#grants.set(grant.public.id, grant);
    this.#save();
  }

  #save(): void {
    this.#store.setSetting(SETTING, [...this.#grants.values()]);
    this.results.retain(id => this.#grants.has(id));
  }
}

/** Earlier versions kept some for themselves. */
async function removeForeignRepositories(stagingFolder: string): Promise<void> {
  const names = (await readdir(stagingFolder).catch(tolerateMissing)) ?? [];
  for (const name of names.filter(name => /^input-[0-9a-f]{32}\.git$/.test(name))) {
    await rm(join(stagingFolder, name), { recursive: true, force: true }).catch(() => {});
  }
}
