/** The environment of what runs in the process sandbox of Windows: nothing else of the host's gets there. */
import { win32 } from 'node:path';
import { applyPathPrepend, cleanEnv, type Environment, proxyEnv } from '../driver-env.ts';
import type { NetworkSetup } from '../sandbox-driver.ts';
import { assertWindowsPath } from '../windows-grants.ts';

/** The first that says something counts. */
const FROM_HOST: Readonly<Record<string, readonly string[]>> = {
  SystemRoot: ['SystemRoot', 'windir'],
  windir: ['windir', 'SystemRoot'],
  SystemDrive: ['SystemDrive'],
  ComSpec: ['ComSpec'],
  PATH: ['PATH', 'Path'],
  PATHEXT: ['PATHEXT'],
  NUMBER_OF_PROCESSORS: ['NUMBER_OF_PROCESSORS'],
  PROCESSOR_ARCHITECTURE: ['PROCESSOR_ARCHITECTURE'],
  OS: ['OS'],
  USERNAME: ['USERNAME'],
  ProgramFiles: ['ProgramFiles'],
  'ProgramFiles(x86)': ['ProgramFiles(x86)'],
  ProgramData: ['ProgramData'],
  ALLUSERSPROFILE: ['ALLUSERSPROFILE', 'ProgramData'],
  CommonProgramFiles: ['CommonProgramFiles'],
};

/**
 * The helper program starts with these variables and the user's full rights. They name libraries that it
 * would load, and a task's launch file may set variables.
 */
const LOADS_CODE = /^(?:COR_|COMPLUS_|APPDOMAIN_MANAGER_|(?:SYSTEMROOT|WINDIR)$)/;

export interface SandboxEnvOptions {
  readonly host: NodeJS.ProcessEnv;
  readonly home: string;
  readonly tmp: string;
  readonly network: NetworkSetup | null;
  readonly extra?: Readonly<Record<string, string>> | undefined;
}

export function sandboxEnv({ host, home, tmp, network, extra }: SandboxEnvOptions): Environment {
  const inherited = Object.entries(FROM_HOST).flatMap(([target, sources]) => {
    const value = sources.map(name => host[name]).find(Boolean);
    return value ? [[target, value]] : [];
  });
  const system: Environment = {
    SystemRoot: 'C:\\Windows',
    PATHEXT: '.COM;.EXE;.BAT;.CMD',
    ...Object.fromEntries(inherited),
  };
  const asked = Object.entries(cleanEnv(extra)).filter(([name]) => !LOADS_CODE.test(name));
  const env = {
    ComSpec: win32.join(system.SystemRoot ?? '', 'System32', 'cmd.exe'),
    ...system,
    ...homeEnv(assertWindowsPath(home, 'home'), assertWindowsPath(tmp, 'tmp')),
    ...networkEnv(network),
    ...Object.fromEntries(asked),
  };
  return applyPathPrepend(env, ';');
}

function homeEnv(home: string, tmp: string): Environment {
  return {
    USERPROFILE: home,
    HOME: home,
    HOMEDRIVE: home.slice(0, 2),
    HOMEPATH: home.slice(2),
    APPDATA: win32.join(home, 'AppData', 'Roaming'),
    LOCALAPPDATA: win32.join(home, 'AppData', 'Local'),
    TEMP: tmp,
    TMP: tmp,
  };
}

/** Only advice: a program that ignores the proxy reaches the network directly. */
function networkEnv(network: NetworkSetup | null): Environment {
  const { proxy, relay, hostBridge } = network ?? {};
  if (!proxy) return {};
  const hosts = ['localhost', '127.0.0.1', relay?.host, hostBridge?.host];
  const direct = [...new Set(hosts.filter(host => host !== undefined))];
  return proxyEnv(proxy, proxy.host, { direct });
}
