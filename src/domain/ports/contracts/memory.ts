import type { MemoryFile } from '../../memory/memory-files.ts';

/**
 * A scope is a project's folder, or "server:" with the id of a connection; without one the notes are
 * those of all tasks. A text is null when there is one that can't be shown whole.
 */
export interface MemoryContract {
  instructions(): string | null;
  saveInstructions(text: string): void;
  files(scope?: string | null): readonly MemoryFile[];
  read(name: string, scope?: string | null): string | null;
  write(name: string, text: string, scope?: string | null): void;
}
