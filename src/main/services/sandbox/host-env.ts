/** What a process that runs on the host itself inherits from the application's environment. */
import type { Environment } from './driver-env.ts';

/** Everything else stays with the application: its environment may hold secrets. */
const HOST_ENV_KEYS = [
  'PATH',
  'Path',
  'HOME',
  'USER',
  'LOGNAME',
  'SHELL',
  'TERM',
  'COLORTERM',
  'LANG',
  'LC_ALL',
  'TMPDIR',
  'TEMP',
  'TMP',
  'DISPLAY',
  'WAYLAND_DISPLAY',
  'XDG_RUNTIME_DIR',
  'XDG_CONFIG_HOME',
  'XDG_CACHE_HOME',
  'XDG_DATA_HOME',
  'XDG_STATE_HOME',
  'DBUS_SESSION_BUS_ADDRESS',
  'SSH_AUTH_SOCK',
  'XAUTHORITY',
  'SystemRoot',
  'windir',
  'SystemDrive',
  'ComSpec',
  'PATHEXT',
  'NUMBER_OF_PROCESSORS',
  'PROCESSOR_ARCHITECTURE',
  'PROCESSOR_LEVEL',
  'PROCESSOR_REVISION',
  'OS',
  'USERNAME',
  'USERPROFILE',
  'HOMEDRIVE',
  'HOMEPATH',
  'APPDATA',
  'LOCALAPPDATA',
  'ProgramFiles',
  'ProgramFiles(x86)',
  'ProgramData',
  'ALLUSERSPROFILE',
  'CommonProgramFiles',
  'CommonProgramFiles(x86)',
  'CommonProgramW6432',
  'ProgramW6432',
] as const;

/** Windows doesn't tell letter cases apart: the spelling that comes first in the list is the one. */
const WINDOWS_HOST_ENV_NAMES: ReadonlyMap<string, string> = new Map(
  HOST_ENV_KEYS.toReversed().map(name => [name.toLowerCase(), name]),
);

const EXACT_NAMES: ReadonlyMap<string, string> = new Map(HOST_ENV_KEYS.map(name => [name, name]));

export function inheritedEnv(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): Environment {
  const isWindows = platform === 'win32';
  const inherited: Environment = {};
  for (const [spelling, value] of Object.entries(env)) {
    const name = isWindows
      ? WINDOWS_HOST_ENV_NAMES.get(spelling.toLowerCase())
      : EXACT_NAMES.get(spelling);
    if (name !== undefined && value !== undefined) inherited[name] = value;
  }
  return inherited;
}
