/** The variables that an engine is started with: its password, its configuration and no other. */
import type { EngineStartSpec } from './engine-runtime.ts';
import { guardedShell } from './guarded-shell.ts';
import { userFolders } from './user-folders.ts';

const FIXED = {
  NPM_CONFIG_AUDIT: 'false',
  OPENCODE_DISABLE_AUTOUPDATE: '1',
  OPENCODE_DISABLE_DEFAULT_PLUGINS: '1',
  OPENCODE_DISABLE_CLAUDE_CODE: '1',
  OPENCODE_DISABLE_EXTERNAL_SKILLS: '1',
  OPENCODE_DISABLE_CLAUDE_CODE_SKILLS: '1',
  OPENCODE_PURE: '1',
  OPENCODE_DISABLE_MODELS_FETCH: '1',
  OPENCODE_DISABLE_PROJECT_CONFIG: '1',
  OPENCODE_CLIENT: 'tarn-verdal',
  OPENCODE_ENABLE_QUESTION_TOOL: '1',
};

export function engineEnvironment(
  { driver, env, routerKey, lspDownload, commandGate }: EngineStartSpec,
  configuration: Readonly<Record<string, string>>,
  password: string,
): Readonly<Record<string, string>> {
  return {
    ...env,
    TARN_ROUTER_KEY: routerKey,
    ...configuration,
    ...FIXED,
    OPENCODE_DISABLE_LSP_DOWNLOAD: lspDownload ? 'false' : '1',
    OPENCODE_SERVER_PASSWORD: password,
    ...guardedShell(driver, commandGate, env.SHELL),
    ...userFolders(driver, env),
  };
}
