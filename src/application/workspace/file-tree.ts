/**
 * The folders of a task as a tree whose folders are read when they are first opened. After a refresh
 * what is open is read again; until the answer comes the old entries stay.
 */
import type { ListingEntry } from '../../domain/files/file-listings.ts';
import { Emitter } from '../../shared/emitter.ts';
import { isBelow } from '../files/file-tabs.ts';
import type { PaneRoot } from './changes/pane-root.ts';

interface FileTreeRowBase {
  /** Ends with the path, and unlike it is unique: a folder may lie in another one of the task. */
  readonly key: string;
  readonly path: string;
  /** That of a root is 1. */
  readonly level: number;
}

export interface FileTreeRoot extends FileTreeRowBase {
  readonly kind: 'root';
  readonly root: PaneRoot;
  readonly open: boolean;
}

export interface FileTreeEntry extends FileTreeRowBase {
  readonly kind: 'entry';
  readonly entry: ListingEntry;
  /** Only a folder has it. */
  readonly open?: boolean | undefined;
}

/** Stands in a folder in place of entries, or after those that were listed. */
interface FileTreeNote extends FileTreeRowBase {
  readonly kind: 'note';
  readonly isNote: true;
  readonly note: 'loading' | 'failed' | 'empty' | 'more';
  readonly text?: string;
}

export type FileTreeRow = FileTreeRoot | FileTreeEntry | FileTreeNote;

interface Listing {
  /** The version for which it was read, or is being read. */
  readonly asked: number;
  readonly entries: readonly ListingEntry[] | null;
  readonly failed: boolean;
}

type ListFolder = (path: string) => Promise<readonly ListingEntry[]>;

export class FileTree {
  readonly #list: ListFolder;
  readonly #changes = new Emitter<void>();
  readonly #listings = new Map<string, Listing>();
  /** The keys of those that are not as they begin: roots begin open, other folders closed. */
  readonly #toggled = new Set<string>();
  #roots: readonly PaneRoot[] = [];
  #version = 0;
  #rows: readonly FileTreeRow[] = [];
  readonly #drawn = new Map<string, FileTreeRow>();

  constructor(list: ListFolder) {
    this.#list = list;
  }

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** The same list until something changes in it, and of the same rows where they stay as they are. */
  rows = (): readonly FileTreeRow[] => this.#rows;

  /** Another version reads everything again that is open. */
  show(roots: readonly PaneRoot[], version: number): void {
    this.#roots = roots;
    this.#version = version;
    this.#update();
  }

  toggle(key: string): void {
    if (!this.#toggled.delete(key)) this.#toggled.add(key);
    this.#update();
  }

  open(key: string): void {
    const row = this.#drawn.get(key);
    if (row && row.kind !== 'note' && row.open === false) this.toggle(key);
  }

  /** A folder that got another path stays open there, with what is open in it. */
  follow(from: string, to: string): void {
    for (const key of [...this.#toggled]) {
      const root = this.#roots.map(rootKey).find(each => key.startsWith(`${each}>`));
      const path = root === undefined ? '' : key.slice(root.length + 1);
      if (path !== from && !isBelow(path, from)) continue;
      this.#toggled.delete(key);
      this.#toggled.add(`${root}>${to}${path.slice(from.length)}`);
    }
  }

  /** Reads a folder again that could not be read. */
  retry(path: string): void {
    this.#listings.delete(path);
    this.#update();
  }

  #update(): void {
    const rows = this.#roots.flatMap(root => {
      const key = rootKey(root);
      const open = !this.#toggled.has(key);
      const row = { kind: 'root', key, path: root.path, level: 1, root, open } as const;
      return [row, ...(open ? this.#rowsIn(row, key) : [])];
    });
    const next = rows.map(row => this.#kept(row));
    const isSame =
      next.length === this.#rows.length && next.every((row, i) => row === this.#rows[i]);
    if (isSame) return;
    this.#rows = next;
    this.#drawn.clear();
    for (const row of next) this.#drawn.set(row.key, row);
    this.#changes.emit();
  }

  #rowsIn(folder: FileTreeRoot | FileTreeEntry, root: string): readonly FileTreeRow[] {
    const { path, key } = folder;
    const level = folder.level + 1;
    const { entries, failed } = this.#listed(path);
    const note = (kind: FileTreeNote['note'], text?: string): FileTreeNote => {
      const row = { kind: 'note', isNote: true, key: `${key}?`, path, level, note: kind } as const;
      return text === undefined ? row : { ...row, text };
    };
    if (failed) return [note('failed')];
    if (!entries) return [note('loading')];
    if (entries.length === 0) return [note('empty')];
    return entries.flatMap((entry): readonly FileTreeRow[] => {
      if (entry.truncated) return [note('more', entry.name)];
      const row = { kind: 'entry', key: `${root}>${entry.path}`, path: entry.path, level } as const;
      if (entry.kind === 'file') return [{ ...row, entry }];
      const open = this.#toggled.has(row.key);
      const opened = { ...row, entry, open };
      return open ? [opened, ...this.#rowsIn(opened, root)] : [opened];
    });
  }

  /** What is known of the folder by now; it is read if that is too old. */
  #listed(path: string): Listing {
    const old = this.#listings.get(path);
    if (old?.asked === this.#version) return old;
    const asked = this.#version;
    const listing = { asked, entries: old?.entries ?? null, failed: false };
    this.#listings.set(path, listing);
    const settle = (outcome: Partial<Listing>) => {
      // Another answer is awaited by now, or this one is.
      if (this.#listings.get(path) !== listing) return;
      this.#listings.set(path, { ...listing, ...outcome });
      this.#update();
    };
    this.#list(path).then(
      entries => settle({ entries }),
      () => settle({ entries: null, failed: true }),
    );
    return listing;
  }

  #kept(row: FileTreeRow): FileTreeRow {
    const old = this.#drawn.get(row.key);
    return old && sameRow(old, row) ? old : row;
  }
}

function rootKey({ kind, path }: PaneRoot): string {
  return `${kind}:${path}`;
}

function sameRow(a: FileTreeRow, b: FileTreeRow): boolean {
  if (a.level !== b.level) return false;
  if (a.kind === 'root') return b.kind === 'root' && a.root === b.root && a.open === b.open;
  if (a.kind === 'note') return b.kind === 'note' && a.note === b.note && a.text === b.text;
  return (
    b.kind === 'entry' &&
    a.open === b.open &&
    a.entry.name === b.entry.name &&
    a.entry.kind === b.entry.kind &&
    a.entry.size === b.entry.size
  );
}
