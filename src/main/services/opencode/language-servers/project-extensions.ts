/** Tells by the names of the files which languages a chat's folders hold. */
import { opendir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { WORKSPACE_CACHE_NAMES } from '../../files/work-folders.ts';

/** Filled by tools. Folders whose names begin with a dot are left out anyway. */
const SKIP = new Set([
  ...WORKSPACE_CACHE_NAMES,
  'dist',
  'build',
  'out',
  'target',
  'vendor',
  'coverage',
]);

export interface ScanLimits {
  readonly entries?: number;
  /** Levels below the given folders. */
  readonly depth?: number;
}

/** The nearest files first, so that a limit leaves out only the deepest. */
export async function projectExtensions(
  folders: readonly string[],
  { entries = 4000, depth = 5 }: ScanLimits = {},
): Promise<ReadonlySet<string>> {
  const extensions = new Set<string>();
  let seen = 0;
  let level = [...new Set(folders)];
  for (let below = 0; below <= depth; below += 1) {
    const next: string[] = [];
    for (const folder of level) {
      for await (const entry of entriesOf(folder)) {
        if (entry.isFile()) addExtension(extensions, entry.name);
        if (entry.isDirectory() && !entry.name.startsWith('.') && !SKIP.has(entry.name)) {
          next.push(join(folder, entry.name));
        }
        seen += 1;
        if (seen >= entries) return extensions;
      }
    }
    level = next;
  }
  return extensions;
}

/** A folder that can't be read, or goes meanwhile, has none. */
async function* entriesOf(folder: string) {
  try {
    yield* await opendir(folder);
  } catch {}
}

function addExtension(extensions: Set<string>, name: string): void {
  if (name === 'Dockerfile') extensions.add('.dockerfile');
  const extension = extname(name).toLowerCase();
  if (extension !== '') extensions.add(extension);
}
