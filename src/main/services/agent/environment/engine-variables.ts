/** The environment variables that the engine needs where it runs, besides those of every engine. */
import { createRequire } from 'node:module';
import { delimiter, dirname } from 'node:path';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import {
  engineHome,
  engineHomeEnv,
  managedConfigEnv,
  prepareEngineHome,
} from '../../opencode/engine-home.ts';
import { PATH_PREPEND_ENV } from '../../sandbox/driver-env.ts';
import { GUEST_IMAGE_DIR } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentOptions } from '../agent-options.ts';

type Variables = Readonly<Record<string, string>>;

const { resolve } = createRequire(import.meta.url);

export async function engineVariables(
  options: AgentOptions,
  { capabilities }: SandboxDriver,
  program: string,
  settings: TaskSettings,
): Promise<Variables> {
  if (capabilities.level === 'vm') {
    return capabilities.id === 'wsl' ? { XDG_CONFIG_HOME: `${GUEST_IMAGE_DIR}/config` } : {};
  }
  const onHost = capabilities.id === 'host';
  const documents = settings.tools.documents ? options.documents : undefined;
  const soffice = documents?.current()?.soffice;
  // The kit's programs are found also when it gets ready only later.
  const programs = [documents?.binDir, onHost && searchProgram()].filter(Boolean);
  return {
    ...managedConfigEnv(program),
    ...(onHost && (await hostHome(options))),
    ...(programs.length > 0 && { [PATH_PREPEND_ENV]: programs.join(delimiter) }),
    ...(soffice && { TARN_SOFFICE: soffice }),
  };
}

/** The engine fetches one from the network, at its first search, when it finds none. */
function searchProgram(): string | null {
  const path = ripgrepPath();
  return path && dirname(path);
}

async function hostHome({ workRoot, engineHostHome, log }: AgentOptions): Promise<Variables> {
  const home = engineHome(dirname(workRoot));
  await prepareEngineHome(home, {
    log,
    ...(engineHostHome !== undefined && { hostHome: engineHostHome, env: {} }),
  });
  return engineHomeEnv(home);
}

/** The program that searches in files; null on computers for which we have none. */
export function ripgrepPath(): string | null {
  const program = process.platform === 'win32' ? 'rg.exe' : 'rg';
  try {
    return resolve(`@vscode/ripgrep-${process.platform}-${process.arch}/bin/${program}`);
  } catch {
    return null;
  }
}
