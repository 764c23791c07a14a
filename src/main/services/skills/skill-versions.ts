/**
 * Keeps skills as they were when a task was planned. A version is known by the digest of its files;
 * it goes when there is no room for another one and nobody names it any more.
 */
import { hash } from 'node:crypto';
import { constants } from 'node:fs';
import { lstat, mkdir, open, readdir, realpath, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { parseSkill } from '../../../domain/skills/skill-text.ts';
import type { SkillInfo } from '../../../domain/skills/skills.ts';
import { ANONYMOUS_WRITE, removeUnfinishedWrites } from '../../../shared/node/atomic-write.ts';
import { replaceTextFile } from '../../../shared/node/replace-text-file.ts';
import {
  localSkillSnapshotSchema,
  remoteSkillVersionsSchema,
  SKILL_FILE,
  type SkillSnapshot,
  type SnapshotFile,
} from '../../../shared/skill-schema.ts';
import type { SkillFile } from '../agent/agent-options.ts';
import { readSizedFile } from '../files/guarded-open.ts';
import { isRealFolder, isSingleFile } from './skill-files.ts';

const SNAPSHOT_STORE_FILES_MAX = 256;
const SNAPSHOT_STORE_MAX = 4 * 1024 ** 3;
const SNAPSHOT_FILE_MAX = 374_691_160;
const PIN_GRACE_MS = 5 * 60_000;
const VERSION_FILE = /^[0-9a-f]{64}\.json$/;

export type PinnedSkill = Pick<SkillInfo, 'name' | 'updatedAt'>;

export class SkillVersions {
  readonly #folder: string;
  /** The digests that stored chats and schedules name. Without it nothing is ever dropped. */
  readonly #inUse: (() => ReadonlySet<string>) | undefined;
  /** Until when each version is kept, though nobody names it yet. */
  readonly #handedOut = new Map<string, number>();

  constructor(folder: string, inUse?: () => ReadonlySet<string>) {
    this.#folder = folder;
    this.#inUse = inUse;
  }

  /** Before versions are kept: no write of ours may be under way. */
  async prepare(): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    if (!(await isRealFolder(this.#folder))) throw new Error('skill-snapshot-store-invalid');
    // A killed write would otherwise stand in the way of every later one.
    await removeUnfinishedWrites(join(this.#folder, ANONYMOUS_WRITE));
  }

  /** Gives the digest of the version. */
  async keep({ name, updatedAt }: PinnedSkill, content: readonly SkillFile[]): Promise<string> {
    const files = content.map(({ path, data }) => ({
      path,
      bytes: data.length,
      sha256: hash('sha256', data),
      data: Buffer.from(data).toString('base64'),
    }));
    const digest = localDigest(name, files);
    const instructions = content.find(({ path }) => path === SKILL_FILE)?.data ?? '';
    const snapshot = localSkillSnapshotSchema.parse({
      version: 1,
      name,
      description: parseSkill(Buffer.from(instructions).toString()).description,
      updatedAt,
      digest,
      dependencies: { platforms: [], tools: [], services: [] },
      files,
    } satisfies SkillSnapshot);
    const file = this.#fileOf(digest);
    if (await lstat(file).catch(() => null)) await this.read(name, digest);
    else await this.#write(file, JSON.stringify(snapshot));
    this.#handedOut.set(digest, Date.now() + PIN_GRACE_MS);
    return digest;
  }

  async read(name: string, digest: string): Promise<SkillSnapshot> {
    remoteSkillVersionsSchema.parse({ [name]: digest });
    const bytes = await this.#bytesOf(digest);
    if (!bytes) throw unavailable();
    const snapshot = localSkillSnapshotSchema.parse(JSON.parse(bytes.toString()));
    const { platforms, tools, services } = snapshot.dependencies;
    const isIntact =
      snapshot.name === name &&
      snapshot.digest === digest &&
      localDigest(name, snapshot.files) === digest &&
      platforms.length + tools.length + services.length === 0 &&
      snapshot.files.every(file => {
        const data = Buffer.from(file.data, 'base64');
        return data.length === file.bytes && hash('sha256', data) === file.sha256;
      });
    if (!isIntact) throw unavailable();
    return snapshot;
  }

  async #write(file: string, text: string): Promise<void> {
    const size = Buffer.byteLength(text);
    if (!(await this.#hasRoomFor(size))) {
      await this.#collect();
      if (!(await this.#hasRoomFor(size))) throw new Error('skill-snapshot-store-limit');
    }
    await replaceTextFile(file, text);
  }

  async #hasRoomFor(size: number): Promise<boolean> {
    const entries = await readdir(this.#folder, { withFileTypes: true });
    if (entries.some(entry => !entry.isFile() || !VERSION_FILE.test(entry.name))) {
      throw new Error('skill-snapshot-store-invalid');
    }
    const sizes = await Promise.all(
      entries.map(async ({ name }) => (await lstat(join(this.#folder, name))).size),
    );
    const total = sizes.reduce((sum, one) => sum + one, size);
    return entries.length < SNAPSHOT_STORE_FILES_MAX && total <= SNAPSHOT_STORE_MAX;
  }

  async #collect(): Promise<void> {
    if (!this.#inUse) return;
    for (const [digest, until] of this.#handedOut) {
      if (until <= Date.now()) this.#handedOut.delete(digest);
    }
    const kept = new Set([...this.#inUse(), ...this.#handedOut.keys()]);
    for (const name of await readdir(this.#folder)) {
      if (!VERSION_FILE.test(name) || kept.has(name.slice(0, 64))) continue;
      await rm(join(this.#folder, name), { force: true }).catch(() => {});
    }
  }

  async #bytesOf(digest: string): Promise<Buffer | null> {
    if (!(await isRealFolder(this.#folder))) return null;
    const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
    const file = join(await realpath(this.#folder), `${digest}.json`);
    const handle = await open(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK).catch(() => null);
    if (!handle) return null;
    await using opened = handle;
    const stat = await opened.stat({ bigint: true });
    if (!isSingleFile(stat) || stat.size > SNAPSHOT_FILE_MAX) return null;
    return await readSizedFile(opened, stat.size);
  }

  #fileOf(digest: string): string {
    return join(this.#folder, `${digest}.json`);
  }
}

/** Of a skill that names no dependencies. */
export function localDigest(
  name: string,
  files: readonly Pick<SnapshotFile, 'path' | 'bytes' | 'sha256'>[],
): string {
  const lines = files.map(file => `${file.path}:${file.bytes}:${file.sha256}`);
  return hash('sha256', `${name}\n\n\n\n${lines.join('\n')}`);
}

function unavailable(): Error {
  return new Error('skill-version-unavailable');
}
