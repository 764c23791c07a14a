/** For agents that run on a server. */
import { MEMORY_FILE_MAX, MEMORY_INDEX_FILE } from '../../../../../domain/memory/memory-files.ts';

export const REMOTE_WORKSPACE_NOTE =
  "You run on a server, not on the user's computer: no user folders are mounted under /mnt/tarn here. The working directory is the project. Paths outside it need the user's approval, which the tools ask for.";

export const REMOTE_PROJECT_NOTE =
  'The working directory is the authoritative server project. Additional input folders, when present, are under .tarn-inputs/ in this project. They are copies; original computer folders are not synchronized. Save results in the project.';

export function remoteMemorySection(path: string, index: string): string {
  const size = MEMORY_FILE_MAX.toLocaleString('en').replaceAll(',', ' ');
  return `Memory: your persistent notes live in ${path} on this server (markdown topic files, at most ${size} characters each; keep ${path}/${MEMORY_INDEX_FILE} listing them with one line per file). Read a topic file when the task needs it and write what is worth keeping for later tasks.\n${index}`;
}
