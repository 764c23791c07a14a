/** Where the other agent applications keep their settings on this computer. */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ImportSource } from '../../../../domain/connectors/connector-imports.ts';

export type Variables = Readonly<Record<string, string | undefined>>;

export interface ImportHome {
  readonly home: string;
  readonly appData?: string | undefined;
  readonly platform: NodeJS.Platform;
  readonly env: Variables;
}

export interface ConfigFile {
  readonly source: ImportSource;
  readonly file: string;
  readonly format: 'json' | 'toml';
}

export function runningHome(): ImportHome {
  const { platform, env } = process;
  return { home: homedir(), appData: env.APPDATA, platform, env };
}

export function connectorConfigPaths(home: ImportHome): readonly ConfigFile[] {
  const codex = chosen(home.env.CODEX_HOME) ?? join(home.home, '.codex');
  return [
    { source: 'claude-code', file: join(home.home, '.claude.json'), format: 'json' },
    {
      source: 'claude-desktop',
      file: join(settingsFolder(home), 'Claude', 'claude_desktop_config.json'),
      format: 'json',
    },
    { source: 'codex', file: join(codex, 'config.toml'), format: 'toml' },
  ];
}

function settingsFolder({ home, appData, platform, env }: ImportHome): string {
  if (platform === 'win32') return chosen(appData) ?? join(home, 'AppData', 'Roaming');
  if (platform === 'darwin') return join(home, 'Library', 'Application Support');
  return chosen(env.XDG_CONFIG_HOME) ?? join(home, '.config');
}

function chosen(folder: string | undefined): string | undefined {
  return folder?.trim() || undefined;
}
