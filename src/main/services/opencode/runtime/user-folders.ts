import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';

/**
 * Lets the guarded shell give the agent's commands the folders of the user back: the engine has its
 * own, in which nobody's settings, sign-ins and fonts are.
 */
export function userFolders(
  { capabilities }: SandboxDriver,
  ofEngine: Readonly<Record<string, string>>,
): Readonly<Record<string, string>> {
  const names = Object.keys(ofEngine).filter(name => /^XDG_[A-Z]+_HOME$/.test(name));
  const own = capabilities.id === 'host' ? process.env : {};
  return {
    TARN_VERDAL_FOLDERS: names.join(' '),
    ...Object.fromEntries(names.map(name => [`TARN_VERDAL_${name}`, own[name] ?? ''])),
  };
}
