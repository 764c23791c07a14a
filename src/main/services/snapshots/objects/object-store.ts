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
    const names = readdirSync(this.#packFolder).filter(name => name.endsWith('.idx'));
    this.#packs = names.map(name => new Pack(this.#packFolder, name.slice(0, -'.idx'.length)));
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
    if (this.#held.has(id) || this.#packs.some(pack => pack.has(id))) return id;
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
    for (const pack of this.#packs) {
      const object = pack.read(id);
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
