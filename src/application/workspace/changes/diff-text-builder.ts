/** The diffs of a repository as one text that a message can hold. */
import {
  DIFF_TEXT_LIMIT,
  DIFF_TRUNCATED_MARK,
  diffFileHeader,
  diffFileLines,
} from '../../../domain/git/diff-text.ts';
import type { FileDiff } from '../../../domain/git/repository-changes.ts';

export const REVIEWED_FILES_MAX = 50;

export interface DiffText {
  readonly text: string;
  /** How many files it speaks of. */
  readonly files: number;
  readonly truncated: boolean;
}

export class DiffTextBuilder {
  readonly #mark: string;
  readonly #lines: string[] = [];
  /** In characters. The mark that something is missing always finds room. */
  #room: number;
  #files = 0;
  #full = false;
  #incomplete = false;

  constructor({ limit = DIFF_TEXT_LIMIT, mark = DIFF_TRUNCATED_MARK } = {}) {
    this.#mark = mark;
    this.#room = Math.max(0, limit - mark.length - 1);
  }

  /** Answers whether another file may still fit. */
  append({ path, hunks, truncated }: FileDiff): boolean {
    if (this.#full || this.#files === REVIEWED_FILES_MAX) return false;
    if (!this.#add(diffFileHeader(path))) return false;
    this.#files += 1;
    if (truncated) this.#incomplete = true;
    if (!diffFileLines(hunks).every(line => this.#add(line))) return false;
    return this.#files < REVIEWED_FILES_MAX && this.#room > diffFileHeader('').length;
  }

  finish(filesInAll: number): DiffText {
    const truncated = this.#full || this.#incomplete || this.#files < filesInAll;
    const lines = truncated ? [...this.#lines, this.#mark] : this.#lines;
    return { text: lines.join('\n'), files: this.#files, truncated };
  }

  #add(line: string): boolean {
    const length = line.length + (this.#lines.length > 0 ? 1 : 0);
    if (length > this.#room) {
      this.#full = true;
      return false;
    }
    this.#room -= length;
    this.#lines.push(line);
    return true;
  }
}
