/**
 * A store of our own in git's format: git can read and check it, and we need no git. Whatever has a
 * name in it is whole and on the disk: a write that is killed, or finds no room, leaves nothing that
 * counts.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { type GitObject, type ObjectType, objectId } from './git-object.ts';
import { Pack, packed } from './pack.ts';

/** What is kept in memory until it is written. */
const HELD_BYTES_MAX = 64 * 1024 * 1024;
const CONFIG = '[core]\n\trepositoryformatversion = 0\n\tbare = true\n';

export class ObjectStore {
  readonly #headFile: string;
  readonly #packFolder: string;
  readonly #packs: Pack[];
  readonly #held = new Map<string, GitObject>();
  #heldBytes = 0;

  constructor(gitdir: string) {
    this.#headFile = join(gitdir, 'refs', 'heads', 'main');
    this.#packFolder = join(gitdir, 'objects', 'pack');
    this.#packs = packsIn(this.#packFolder);
  }

  static openOrCreate(gitdir: string): ObjectStore {
    if (!existsSync(join(gitdir, 'HEAD'))) {
      mkdirSync(join(gitdir, 'objects', 'pack'), { recursive: true, mode: 0o700 });
      mkdirSync(join(gitdir, 'refs', 'heads'), { recursive: true, mode: 0o700 });
      writeFileAtomicSync(join(gitdir, 'config'), CONFIG);
      writeFileAtomicSync(join(gitdir, 'HEAD'), 'ref: refs/heads/main\n');
    }
    return new ObjectStore(gitdir);
  }

  /** The commit that came last. */
  get head(): string | null {
    try {
      return readFileSync(this.#headFile, 'utf8').trim();
    } catch (error) {
      return tolerateMissing(error);
    }
  }

  add(object: GitObject): string {
    const id = objectId(object);
    const bytes = Buffer.from(id, 'hex');
    if (this.#held.has(id) || this.#packs.some(pack => pack.has(bytes))) return id;
    this.#held.set(id, object);
    this.#heldBytes += object.data.length;
    if (this.#heldBytes > HELD_BYTES_MAX) this.#write();
    return id;
  }

  /** From here on, all that was added is on the disk. */
  commit(data: Uint8Array): string {
    const id = this.add({ type: 'commit', data });
    this.#write();
    writeFileAtomicSync(this.#headFile, `${id}\n`);
    return id;
  }

  /** Null when the store doesn't have it, or not as it was. */
  read(id: string, type: ObjectType): Uint8Array | null {
    const bytes = Buffer.from(id, 'hex');
    for (const pack of this.#packs) {
      const object = pack.read(bytes);
      if (object) return object.type === type && objectId(object) === id ? object.data : null;
    }
    return null;
  }

  #write(): void {
    if (this.#held.size === 0) return;
    const { name, pack, index } = packed(this.#held);
    const write = (file: string, data: Uint8Array) =>
      writeFileAtomicSync(join(this.#packFolder, file), data, { mode: 0o400 });
    write(`${name}.pack`, pack);
    // A pack counts once it has an index.
    write(`${name}.idx`, index);
    this.#packs.push(new Pack(this.#packFolder, name));
    this.#held.clear();
    this.#heldBytes = 0;
  }
}

/** Every request adds a pack, which never changes, and a chat's requests mostly follow one another. */
let last: { readonly folder: string; readonly packs: ReadonlyMap<string, Pack> } | null = null;

function packsIn(folder: string): Pack[] {
  const known = last?.folder === folder ? last.packs : null;
  const packs = new Map<string, Pack>();
  for (const file of readdirSync(folder)) {
    if (!file.endsWith('.idx')) continue;
    const name = file.slice(0, -'.idx'.length);
    packs.set(name, known?.get(name) ?? new Pack(folder, name));
  }
  last = { folder, packs };
  return [...packs.values()];
}
