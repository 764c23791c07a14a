/**
 * Builds what runs inside the windows: the page, the bridge and the shell's own page scripts.
 * The main process needs no build. `node scripts/build.ts` builds only what has changed since.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const output = join(root, 'dist');
const stamp = join(output, '.built');

/** Everything that can end up in a window. */
const sources = [
  'ui',
  'infrastructure',
  'src/shared',
  'src/domain',
  'src/application',
  'src/bridge',
  'src/shell/page',
  'scripts/build.ts',
  'scripts/packed-catalogue.ts',
  'scripts/diagram-layout.ts',
  'package.json',
  'package-lock.json',
];

/** Scripts that the shell puts into windows before the page, each one file without imports. */
const windowScripts = {
  bridge: 'src/bridge/main.ts',
  'framed-page': 'src/shell/page/framed-page.ts',
  'page-host': 'src/shell/page/page-host.ts',
  'page-world': 'src/shell/page/page-world.ts',
};

/** For who runs on long after: the builder's memory, more than our own, goes with its process. */
export async function buildPagesApart(): Promise<void> {
  if (arePagesBuilt()) return;
  const [code] = await once(
    spawn(process.execPath, [import.meta.filename], { stdio: 'inherit' }),
    'exit',
  );
  if (code !== 0) process.exit(1);
}

export async function buildPages(): Promise<void> {
  if (arePagesBuilt()) return;
  const started = Date.now();
  // Vite takes the kind of build from here, and whoever starts it may have set another.
  process.env.NODE_ENV = 'production';
  const { build } = await import('vite');
  const { packedCatalogue } = await import('./packed-catalogue.ts');
  const { diagramLayout } = await import('./diagram-layout.ts');
  const common = { configFile: false, root, logLevel: 'warn' } as const;
  const define = {
    __APP_VERSION__: JSON.stringify(process.env.npm_package_version ?? (await versionOf(root))),
    'process.env.NODE_ENV': '"production"',
  };
  await Promise.all([
    build({
      ...common,
      root: join(root, 'ui'),
      define,
      plugins: [packedCatalogue, diagramLayout],
      base: './',
      build: {
        outDir: join(output, 'renderer'),
        emptyOutDir: true,
        target: 'chrome130',
        // Pages come from the disk, with every text in both languages.
        chunkSizeWarningLimit: 2000,
        // Whoever starts the application on a slow machine can do nothing about it.
        rolldownOptions: { checks: { bundlerTimings: false } },
      },
    }),
    ...Object.entries(windowScripts).map(([name, entry]) =>
      build({
        ...common,
        define,
        build: {
          lib: { entry, formats: ['iife'], name: 'script', fileName: () => `${name}.js` },
          outDir: join(output, 'window'),
          emptyOutDir: false,
          target: 'chrome130',
        },
      }),
    ),
  ]);
  writeFileSync(stamp, '');
  // A source saved while the build ran counts as newer.
  utimesSync(stamp, started / 1000, started / 1000);
}

function arePagesBuilt(): boolean {
  if (!existsSync(stamp)) return false;
  const places = sources.map(place => join(root, place)).filter(existsSync);
  return statSync(stamp).mtimeMs >= newest(places);
}

function newest(paths: readonly string[]): number {
  return Math.max(
    ...paths.map(path => {
      const entry = statSync(path);
      if (!entry.isDirectory()) return entry.mtimeMs;
      return newestIn(path, entry.mtimeMs);
    }),
  );
}

function newestIn(folder: string, ownTime: number): number {
  return Math.max(ownTime, newest(readdirSync(folder).map(name => join(folder, name))));
}

async function versionOf(folder: string): Promise<string> {
  const manifest = await import(join(folder, 'package.json'), { with: { type: 'json' } });
  return manifest.default.version;
}

if (import.meta.main) await buildPages();
