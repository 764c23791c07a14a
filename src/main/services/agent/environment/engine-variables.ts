/** The environment variables that the engine needs where it runs, besides those of every engine. */
import { dirname } from 'node:path';
import type { TaskSettings } from '../../../../domain/task-settings.ts';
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

export async function engineVariables(
  options: AgentOptions,
  { capabilities }: SandboxDriver,
  program: string,
  settings: TaskSettings,
): Promise<Variables> {
  if (capabilities.level === 'vm') {
    return capabilities.id === 'wsl' ? { XDG_CONFIG_HOME: `${GUEST_IMAGE_DIR}/config` } : {};
  }
  return {
    ...managedConfigEnv(program),
    ...(capabilities.id === 'host' && (await hostHome(options))),
    ...(settings.tools.documents && documentsPrograms(options)),
  };
}

async function hostHome({ workRoot, engineHostHome, log }: AgentOptions): Promise<Variables> {
  const home = engineHome(dirname(workRoot));
  await prepareEngineHome(home, {
    log,
    ...(engineHostHome !== undefined && { hostHome: engineHostHome, env: {} }),
  });
  return engineHomeEnv(home);
}

/** The agent's commands find the programs of the kit, also when it gets ready only later. */
function documentsPrograms({ documents }: AgentOptions): Variables {
  if (!documents) return {};
  const soffice = documents.current()?.soffice;
  return { [PATH_PREPEND_ENV]: documents.binDir, ...(soffice && { TARN_SOFFICE: soffice }) };
}
