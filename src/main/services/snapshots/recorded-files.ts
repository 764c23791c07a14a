/** The files of a folder as a commit of the store has them. */
import type { Stats } from 'node:fs';
import { z } from 'zod';
import type { ObjectStore } from './objects/object-store.ts';

const FOLDER = '40000';
const ID_BYTES = 20;
/** Its letters are its bytes. */
const ASCII = /^[ -~]*$/;
const FILE = '100644';
const EXECUTABLE = '100755';
export const LINK = '120000';

const AUTHOR = 'Tarn Verdal <snapshots@localhost>';
const MESSAGE = 'snapshot';

export interface RecordedFile {
  readonly mode: typeof FILE | typeof EXECUTABLE | typeof LINK;
  readonly id: string;
  /** git tells only whether a file can be run. Null for links, and where there are none. */
  readonly permissions: number | null;
}

const HAS_PERMISSIONS = process.platform !== 'win32';
const PERMISSIONS = 0o777;
const OWNER_EXECUTES = 0o100;

export function recordedFile(id: string, stats: Stats): RecordedFile {
  if (stats.isSymbolicLink()) return { mode: LINK, id, permissions: null };
  if (!HAS_PERMISSIONS) return { mode: FILE, id, permissions: null };
  const permissions = stats.mode & PERMISSIONS;
  return { mode: permissions & OWNER_EXECUTES ? EXECUTABLE : FILE, id, permissions };
}

type RecordedFiles = ReadonlyMap<string, RecordedFile>;

export function isSameRecord(one: RecordedFile | null, other: RecordedFile | null): boolean {
  if (!one || !other) return one === other;
  return one.id === other.id && one.mode === other.mode && one.permissions === other.permissions;
}

/** Collects files for a commit. There may be many: it looks at each only once. */
export class FilesToRecord {
  /** A folder comes after those that it lies in. The path of each ends in "/", but for the whole. */
  readonly #folders = new Map<string, TreeEntry[]>([['', []]]);
  readonly #permissions = new PermissionGroups();
  #lastFolder = '';
  #lastEntries = this.#entriesOf('');

  add(folder: string, name: string, { mode, id, permissions }: RecordedFile): void {
    if (folder !== this.#lastFolder) {
      this.#lastFolder = folder;
      this.#lastEntries = this.#entriesOf(folder);
    }
    this.#lastEntries.push({ mode, name, id });
    if (permissions !== null) this.#permissions.add(mode, permissions, folder, name);
  }

  /** For a folder with nothing in it; its path ends in "/". */
  addFolder(folder: string): void {
    this.#entriesOf(folder);
  }

  commit(store: ObjectStore, at: number): string {
    const parent = store.head;
    const who = `${AUTHOR} ${Math.floor(at / 1000)} +0000`;
    const lines = [
      `tree ${this.#addTrees(store)}`,
      ...(parent === null ? [] : [`parent ${parent}`]),
      `author ${who}`,
      `committer ${who}`,
      '',
      MESSAGE,
      '',
      this.#permissions.text,
      '',
    ];
    return store.commit(Buffer.from(lines.join('\n')));
  }

  #entriesOf(folder: string): TreeEntry[] {
    const known = this.#folders.get(folder);
    if (known) return known;
    this.#entriesOf(parentOf(folder));
    const entries: TreeEntry[] = [];
    this.#folders.set(folder, entries);
    return entries;
  }

  /** Gives the id of the whole tree. */
  #addTrees(store: ObjectStore): string {
    let id = '';
    for (const [folder, entries] of [...this.#folders].reverse()) {
      id = store.add({ type: 'tree', data: treeOf(entries) });
      const parent = parentOf(folder);
      const name = folder.slice(parent.length, -1);
      if (folder !== '') this.#folders.get(parent)?.push({ mode: FOLDER, name, id });
    }
    return id;
  }
}

function parentOf(folder: string): string {
  return folder.slice(0, folder.lastIndexOf('/', folder.length - 2) + 1);
}

export interface Committed {
  readonly files: RecordedFiles;
  /** The paths of all folders, also of empty ones; each ends in "/". */
  readonly folders: ReadonlySet<string>;
}

/** Whoever looks at one file of a commit mostly looks at others too. A commit never changes. */
let last: { readonly commit: string; readonly content: Committed } | null = null;

/** Fails when the store doesn't have the commit whole: half a list would make files look new. */
export function committed(store: ObjectStore, commit: string): Committed {
  if (last?.commit !== commit) last = { commit, content: readCommit(store, commit) };
  return last.content;
}

function readCommit(store: ObjectStore, commit: string): Committed {
  const text = Buffer.from(required(store.read(commit, 'commit'))).toString();
  const tree = /^tree (\w+)$/m.exec(text)?.[1] ?? '';
  const message = text.slice(text.indexOf('\n\n') + 2);
  const permissions = permissionsIn(message.slice(MESSAGE.length));
  const files = new Map<string, RecordedFile>();
  const folders = new Set<string>();
  const collect = (id: string, folder: string) => {
    folders.add(folder);
    for (const { mode, name, id: entryId } of entriesOf(required(store.read(id, 'tree')))) {
      const path = folder + name;
      if (mode === FOLDER) collect(entryId, `${path}/`);
      else if (mode === FILE || mode === EXECUTABLE || mode === LINK) {
        files.set(path, { mode, id: entryId, permissions: permissions(path, mode) });
      }
    }
  };
  collect(tree, '');
  return { files, folders };
}

function required(data: Uint8Array | null): Uint8Array {
  if (!data) throw new Error('snapshot-object-unavailable');
  return data;
}

interface TreeEntry {
  readonly mode: string;
  readonly name: string;
  readonly id: string;
}

function treeOf(entries: readonly TreeEntry[]): Uint8Array {
  const sorted = entries.map(entry => ({ entry, order: orderOf(entry) }));
  sorted.sort((one, other) => (one.order < other.order ? -1 : 1));
  // No letter takes more than three bytes.
  const most = entries.reduce((sum, { mode, name }) => sum + mode.length + 3 * name.length, 0);
  const tree = Buffer.allocUnsafe(most + entries.length * (ID_BYTES + 2));
  let end = 0;
  for (const { entry } of sorted) {
    end += tree.write(`${entry.mode} ${entry.name}\0`, end);
    end += tree.write(entry.id, end, 'hex');
  }
  return tree.subarray(0, end);
}

/** git compares bytes, and a folder as if its name ended in "/". */
function orderOf({ mode, name }: TreeEntry): string {
  const whole = mode === FOLDER ? `${name}/` : name;
  return ASCII.test(whole) ? whole : Buffer.from(whole).toString('latin1');
}

function* entriesOf(tree: Uint8Array): Generator<TreeEntry> {
  const bytes = Buffer.from(tree.buffer, tree.byteOffset, tree.byteLength);
  for (let at = 0; at < bytes.length; ) {
    const blank = bytes.indexOf(' ', at);
    const end = bytes.indexOf(0, blank);
    const mode = bytes.toString('latin1', at, blank);
    const name = bytes.toString('utf8', blank + 1, end);
    at = end + 1 + ID_BYTES;
    yield { mode, name, id: bytes.toString('hex', end + 1, at) };
  }
}

const permissionGroups = z.array(
  z.object({
    mode: z.string(),
    permissions: z.number(),
    files: z.array(z.string()).optional(),
  }),
);

/**
 * The permissions of files, which the message of a commit keeps. Most files of a folder have the
 * same: those stand without their names.
 */
class PermissionGroups {
  readonly #groups: { mode: string; permissions: number; files: string[] }[] = [];

  add(mode: string, permissions: number, folder: string, name: string): void {
    let group = this.#groups.find(
      group => group.permissions === permissions && group.mode === mode,
    );
    if (!group) {
      group = { mode, permissions, files: [] };
      this.#groups.push(group);
    }
    group.files.push(folder + name);
  }

  get text(): string {
    const bySize = this.#groups.toSorted((one, other) => other.files.length - one.files.length);
    const named = new Set<string>();
    const groups: z.infer<typeof permissionGroups> = bySize.map(({ mode, permissions, files }) => {
      const isUsual = !named.has(mode);
      named.add(mode);
      return isUsual ? { mode, permissions } : { mode, permissions, files };
    });
    return JSON.stringify(groups);
  }
}

function permissionsIn(text: string): (path: string, mode: string) => number | null {
  const usual = new Map<string, number>();
  const named = new Map<string, number>();
  for (const { mode, permissions, files } of permissionGroups.parse(JSON.parse(text))) {
    if (!files) usual.set(mode, permissions);
    for (const file of files ?? []) named.set(file, permissions);
  }
  return (path, mode) => named.get(path) ?? usual.get(mode) ?? null;
}
