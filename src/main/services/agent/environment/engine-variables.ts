/** The environment variables that the engine needs where it runs, besides those of every engine. */
import { delimiter, dirname } from 'node:path';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import {
  engineConfigEnv,
  engineHome,
  engineHomeEnv,
  managedConfigEnv,
  prepareEngineConfig,
  prepareEngineHome,
} from '../../opencode/engine-home.ts';
import { searchProgramFolder } from '../../opencode/search-program.ts';
import { PATH_PREPEND_ENV } from '../../sandbox/driver-env.ts';
import { GUEST_IMAGE_DIR } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentOptions } from '../agent-options.ts';

/** Brought by the image. */
const GUEST_CONFIG_HOME = `${GUEST_IMAGE_DIR}/config`;

type Variables = Readonly<Record<string, string>>;

export async function engineVariables(
  options: AgentOptions,
  { capabilities }: SandboxDriver,
  program: string,
  settings: TaskSettings,
): Promise<Variables> {
  if (capabilities.level === 'vm') {
    return {
      XDG_CONFIG_HOME: GUEST_CONFIG_HOME,
      OPENCODE_MODELS_PATH: `${GUEST_CONFIG_HOME}/models.json`,
    };
  }
  const onHost = capabilities.id === 'host';
  const documents = settings.tools.documents ? options.documents : undefined;
  const soffice = documents?.current()?.soffice;
  // The kit's programs are found also when it gets ready only later.
  const programs = [documents?.binDir, searchProgramFolder()].filter(Boolean);
  return {
    ...managedConfigEnv(program),
    ...(onHost ? await hostHome(options) : await guestConfig(options)),
    ...(programs.length > 0 && { [PATH_PREPEND_ENV]: programs.join(delimiter) }),
    ...(soffice && { TARN_SOFFICE: soffice }),
  };
}

/**
 * A sandbox brings the other folders of its engine, which would look for plugins and for the models
 * of others at each start if it found no configuration.
 */
async function guestConfig({ workRoot }: AgentOptions): Promise<Variables> {
  const home = engineHome(dirname(workRoot));
  await prepareEngineConfig(home);
  return engineConfigEnv(home);
}

async function hostHome({ workRoot, engineHostHome, log }: AgentOptions): Promise<Variables> {
  const home = engineHome(dirname(workRoot));
  await prepareEngineHome(home, {
    log,
    ...(engineHostHome !== undefined && { hostHome: engineHostHome, env: {} }),
  });
  return engineHomeEnv(home);
}
