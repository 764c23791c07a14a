/** Edits that the user hasn't saved, by file. They live as long as the window and are written nowhere. */
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { Emitter } from '../../shared/emitter.ts';
import { isBelow } from '../files/file-tabs.ts';

/** Both with line feeds only. */
export interface FileDraft {
  readonly text: string;
  /** What was on disk when the editing began. */
  readonly base: string;
}

export interface FileSave {
  /** To be called once the file is written. What was typed meanwhile stays, over the saved text. */
  saved(): void;
  /** To be called at the end of every attempt. */
  finish(): void;
}

interface RunningSave {
  latest: FileDraft | null;
}

export class FileDraftStore {
  readonly #drafts = new Map<string, FileDraft>();
  readonly #saves = new Map<string, RunningSave>();
  readonly #endedSaves = new Map<string, number>();
  readonly #changes = new Emitter<void>();

  get(path: string): FileDraft | undefined {
    return this.#drafts.get(path);
  }

  has(path: string): boolean {
    return this.#drafts.has(path);
  }

  paths(): readonly string[] {
    return [...this.#drafts.keys()];
  }

  /** Another number means that the file may have been written since, by whichever view of it. */
  savesOf(path: string): number {
    return this.#endedSaves.get(path) ?? 0;
  }

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** A text that is as on disk is no draft. */
  set(path: string, draft: FileDraft | null): void {
    const save = this.#saves.get(path);
    if (save) save.latest = draft;
    const old = this.#drafts.get(path);
    const next = draft && draft.text !== draft.base ? draft : undefined;
    if (old?.text === next?.text && old?.base === next?.base) return;
    if (next) this.#drafts.set(path, next);
    else this.#drafts.delete(path);
    this.#changes.emit();
  }

  /** Edits of a file or folder that got another path go with it. */
  follow(from: string, to: string): void {
    for (const [path, draft] of [...this.#drafts]) {
      if (path !== from && !isBelow(path, from)) continue;
      this.set(path, null);
      this.set(to + path.slice(from.length), draft);
    }
  }

  /** Only one save of a file runs at a time: a second one fails and may write nothing. */
  beginSave(path: string, draft: FileDraft): FileSave {
    if (this.#saves.has(path)) throw new VerdalError('file-save-in-progress');
    const save: RunningSave = { latest: draft };
    this.#saves.set(path, save);
    const end = () => {
      if (this.#saves.get(path) !== save) return false;
      this.#saves.delete(path);
      this.#endedSaves.set(path, this.savesOf(path) + 1);
      this.#changes.emit();
      return true;
    };
    return {
      saved: () => {
        if (end() && save.latest) this.set(path, { text: save.latest.text, base: draft.text });
      },
      finish: () => {
        end();
      },
    };
  }
}
