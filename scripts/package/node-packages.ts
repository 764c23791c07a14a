/** Copies packages of npm with all that they need, as they are installed here. */
import { cpSync, existsSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { z } from 'zod';

const names = z.record(z.string(), z.unknown()).default({});
const manifestSchema = z.object({
  dependencies: names,
  optionalDependencies: names,
  peerDependencies: names,
});

/** Types, maps and tests serve developers only. Within a package; the whole of it is "". */
const UNUSED = /\.(?:d\.[cm]?ts|map|test\.[cm]?js)$|^test$|(?:^|\/)(?:tests|__tests__)$/;

export function copyPackages(wanted: readonly string[], from: string, to: string): void {
  const found = new Set<string>();
  for (const name of wanted) {
    const folder = join(from, name);
    if (!existsSync(folder)) throw new Error(`the package "${name}" is not installed`);
    follow(folder, from, found);
  }
  for (const folder of found) {
    cpSync(folder, join(to, relative(from, folder)), {
      recursive: true,
      dereference: true,
      // Packages within it come by themselves, if anything needs them.
      filter(path) {
        const place = relative(folder, path);
        return place !== 'node_modules' && !UNUSED.test(place);
      },
    });
  }
}

function follow(folder: string, top: string, found: Set<string>): void {
  if (found.has(folder)) return;
  found.add(folder);
  const manifest = manifestSchema.parse(
    JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')),
  );
  // What a system doesn't need isn't installed on it.
  for (const name of Object.keys(Object.assign({}, ...Object.values(manifest)))) {
    const needed = placeOf(name, folder, top);
    if (needed) follow(needed, top, found);
  }
}

/** Looks where Node.js would: in the package itself, then in each folder of packages above. */
function placeOf(name: string, folder: string, top: string): string | null {
  for (let place = folder; place.startsWith(dirname(top)); place = dirname(place)) {
    const candidate = join(place, 'node_modules', name);
    if (existsSync(join(candidate, 'package.json'))) return candidate;
  }
  return null;
}
