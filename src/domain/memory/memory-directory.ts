/** Where the agent's memory lies in the profile's folder. */
export const MEMORY_DIR = 'memory';

const MEMORY_DIRECTORY = /^(?:memory|project-memory\/[0-9a-f]{64})$/;

/** For a path relative to the profile's folder: the memory of all tasks, or of one project. */
export function isMemoryDirectory(path: string): boolean {
  return MEMORY_DIRECTORY.test(path.replaceAll('\\', '/'));
}
