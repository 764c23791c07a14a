/** The notes in which the agent keeps what it should remember, one file for each topic. */

/** In characters, as all texts here. */
export const GLOBAL_INSTRUCTIONS_MAX = 32_000;
export const MEMORY_FILE_MAX = 32_000;
/** Lists the topics of its folder. The application writes it, and no topic can have its name. */
export const MEMORY_INDEX_FILE = '_index.md';

const TOPIC_FILE_NAME = /^[\p{L}\p{N}][\p{L}\p{N} ._()-]{0,63}\.md$/u;

/** Where the agent's memory lies in the profile's folder: of all tasks, and of each project. */
export const MEMORY_DIR = 'memory';
export const PROJECT_MEMORY_DIR = 'project-memory';

/** A topic, as the user sees it listed. */
export interface MemoryFile {
  readonly name: string;
  readonly bytes: number;
  readonly updatedAt: number;
}

const MEMORY_DIRECTORY = /^(?:memory|project-memory\/[0-9a-f]{64})$/;

/** The name under which a topic is kept; undefined for a name that no topic can have. */
export function memoryFileName(text: string): string | undefined {
  const name = text.trim().toLowerCase();
  return TOPIC_FILE_NAME.test(name) && !name.includes('..') ? name : undefined;
}

/** For a path relative to the profile's folder: the memory of all tasks, or of one project. */
export function isMemoryDirectory(path: string): boolean {
  return MEMORY_DIRECTORY.test(path.replaceAll('\\', '/'));
}
