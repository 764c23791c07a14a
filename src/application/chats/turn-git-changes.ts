/** The changed files that stand under the last answer of a chat. */
import type { RepositoryChanges } from '../../domain/git/repository-changes.ts';
import { flattenRootChanges } from '../files/root-changes.ts';
import type { NamedRoot } from '../files/workspace-paths.ts';

const SUMMARIES_KEPT = 50;

export type TurnChanges =
  ReturnType<typeof readRoots> extends Promise<infer Summary> ? Summary : never;

type ReadChanges = (folder: string) => Promise<RepositoryChanges | null>;

export class TurnGitChanges {
  readonly #changesOf: ReadChanges;
  /** By the folders; the newest last. They are shown until the next ones have been read. */
  readonly #last = new Map<string, TurnChanges>();
  readonly #reads = new Map<
    string,
    { readonly turn: string; readonly result: Promise<TurnChanges> }
  >();

  constructor(changesOf: ReadChanges) {
    this.#changesOf = changesOf;
  }

  last(roots: readonly NamedRoot[]): TurnChanges {
    return this.#last.get(keyOf(roots)) ?? null;
  }

  /** Whoever asks for the same turn again meanwhile gets the same answer. */
  read(roots: readonly NamedRoot[], turn: string): Promise<TurnChanges> {
    const key = keyOf(roots);
    const current = this.#reads.get(key);
    if (current?.turn === turn) return current.result;
    const read = { turn, result: readRoots(roots, this.#changesOf) };
    this.#reads.set(key, read);
    void read.result.then(summary => {
      // A later turn has overtaken this one.
      if (this.#reads.get(key) !== read) return;
      this.#reads.delete(key);
      this.#keep(key, summary);
    });
    return read.result;
  }

  #keep(key: string, summary: TurnChanges): void {
    this.#last.delete(key);
    this.#last.set(key, summary);
    const [oldest] = this.#last.keys();
    if (oldest !== undefined && this.#last.size > SUMMARIES_KEPT) this.#last.delete(oldest);
  }
}

function keyOf(roots: readonly NamedRoot[]): string {
  return roots.map(({ path }) => path).join('\n');
}

/** Folders that can't be read, or that no repository holds, are left out. */
async function readRoots(roots: readonly NamedRoot[], changesOf: ReadChanges) {
  const found = await Promise.all(
    roots.map(async ({ name, path }) => {
      const changes = await changesOf(path).catch(() => null);
      return changes ? [{ name, folder: path, changes }] : [];
    }),
  );
  return flattenRootChanges(found.flat());
}
