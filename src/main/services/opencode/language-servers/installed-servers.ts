/** Finds the language servers that the engine can start on this computer without a download. */
import { accessSync, constants, readdirSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { KnownLanguageServer } from '../../../../domain/language-tools/known-language-servers.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';

const IS_WINDOWS = process.platform === 'win32';

interface Launcher {
  readonly path: string;
  /** Run by another program. */
  readonly isScript?: true;
}

/** What starts a server whose folder in the engine's cache holds no program of its name. */
const CACHED_LAUNCHERS: Readonly<Record<string, Launcher>> = {
  eslint: { path: 'vscode-eslint/server/out/eslintServer.js', isScript: true },
  'elixir-ls': {
    path: `elixir-ls-master/release/language_server.${IS_WINDOWS ? 'bat' : 'sh'}`,
  },
  'kotlin-ls': { path: `kotlin-ls/kotlin-lsp.${IS_WINDOWS ? 'cmd' : 'sh'}` },
};

export function installedOnHost(
  server: KnownLanguageServer,
  { cache }: { readonly cache: string },
  searchPath = process.env.PATH ?? '',
): boolean {
  const programs = join(cache, 'bin');
  const folders = [...searchPath.split(delimiter).filter(folder => folder !== ''), programs];
  return (
    (server.binaries ?? []).some(name => folders.some(folder => holdsProgram(folder, name))) ||
    isPackageInstalled(server, cache) ||
    isLauncherInstalled(server.id, programs)
  );
}

function isPackageInstalled({ npm }: KnownLanguageServer, cache: string): boolean {
  if (npm === undefined) return false;
  const links = join(cache, 'packages', npm, 'node_modules', '.bin');
  // This package also brings a checker that is no language server.
  if (npm === 'pyright') return holdsProgram(links, 'pyright-langserver');
  return namesIn(links).some(name => installedFile(join(links, name)));
}

function isLauncherInstalled(id: string, programs: string): boolean {
  const launcher = ownValue(CACHED_LAUNCHERS, id);
  if (launcher) return installedFile(join(programs, launcher.path), !launcher.isScript);
  switch (id) {
    case 'clangd':
      return namesIn(programs).some(
        name => name.startsWith('clangd_') && holdsProgram(join(programs, name, 'bin'), 'clangd'),
      );
    case 'jdtls': {
      const plugins = join(programs, 'jdtls', 'plugins');
      return namesIn(plugins).some(
        name =>
          /^org\.eclipse\.equinox\.launcher_.*\.jar$/s.test(name) &&
          installedFile(join(plugins, name), false),
      );
    }
    case 'csharp':
    case 'razor': {
      const home = process.env.DOTNET_CLI_HOME ?? homedir();
      return holdsProgram(join(home, '.dotnet', 'tools'), 'roslyn-language-server');
    }
    default:
      return false;
  }
}

function holdsProgram(folder: string, name: string): boolean {
  return executableNames(name).some(file => installedFile(join(folder, file)));
}

function executableNames(name: string): readonly string[] {
  return IS_WINDOWS ? [...['.exe', '.com', '.cmd', '.bat'].map(end => name + end), name] : [name];
}

function installedFile(path: string, executable = true): boolean {
  try {
    accessSync(path, constants.R_OK | (executable && !IS_WINDOWS ? constants.X_OK : 0));
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
