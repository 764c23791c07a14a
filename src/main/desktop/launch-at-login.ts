/** Has the operating system start the application when its user logs in, or no longer. */
import { mkdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { writeFileAtomicSync } from '../../shared/node/atomic-write.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { LoginItem } from '../../shell/shell.ts';

/** Such a start may keep the window out of the way. */
export const HIDDEN_ARG = '--hidden';

const DESKTOP_FILE = 'tarn-verdal.desktop';

export interface LoginHost {
  readonly os: 'linux' | 'darwin' | 'win32';
  readonly packaged: boolean;
  readonly executable: string;
  /** For systems that keep a list of their own. */
  readonly setLoginItem: (item: LoginItem) => void;
  readonly env: NodeJS.ProcessEnv;
  readonly log: (text: string) => void;
}

/** Never fails: the next start or the next change of the setting tries again. */
export function applyLaunchAtLogin(enabled: boolean, host: LoginHost): void {
  const { os, packaged, executable, log } = host;
  if (!packaged) {
    const wish = enabled ? 'on' : 'off';
    log(`login item: not registered in a development build (wanted ${wish})`);
    return;
  }
  try {
    if (os === 'linux') setAutostart(enabled, host);
    else if (os === 'win32') {
      host.setLoginItem({ openAtLogin: enabled, path: executable, args: [HIDDEN_ARG] });
    } else host.setLoginItem({ openAtLogin: enabled });
  } catch (error) {
    log(`login item: ${messageOf(error)}`);
  }
}

function setAutostart(enabled: boolean, { env, executable }: LoginHost): void {
  const folder = autostartPath(env);
  const file = join(folder, DESKTOP_FILE);
  if (!enabled) {
    rmSync(file, { force: true });
    return;
  }
  mkdirSync(folder, { recursive: true });
  writeFileAtomicSync(file, autostartEntry(executable), { mode: 0o644 });
}

function autostartPath({ XDG_CONFIG_HOME: chosen = '' }: NodeJS.ProcessEnv): string {
  return join(isAbsolute(chosen) ? chosen : join(homedir(), '.config'), 'autostart');
}

/** Behind a shell no sign of the executable's path can be taken for one of the entry's own codes. */
function autostartEntry(executable: string): string {
  const words = ['/bin/sh', '-c', 'exec "$@"', 'tarn-verdal', executable, HIDDEN_ARG];
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${APPLICATION_NAME}`,
    `Exec=${entryValue(words.map(quotedWord).join(' '))}`,
    'X-GNOME-Autostart-enabled=true',
    'NoDisplay=false',
    '',
  ].join('\n');
}

function quotedWord(word: string): string {
  return `"${word.replaceAll('%', '%%').replace(/["`$\\]/g, '\\$&')}"`;
}

/** Entries read the backslashes of every value before anyone reads the command. */
function entryValue(text: string): string {
  return text
    .replaceAll('\\', '\\\\')
    .replaceAll('\n', '\\n')
    .replaceAll('\r', '\\r')
    .replaceAll('\t', '\\t');
}
