import { stat } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const OWN_SCRIPTS = fileURLToPath(
  new URL('../../../../../../host-bridge-scripts', import.meta.url),
);

/** The folder with the automation scripts that outside programs run. */
export async function resolveScriptsDir(explicit?: string, packaged?: boolean): Promise<string> {
  const fromDeveloper = packaged === false ? process.env.TARN_HOST_BRIDGE_SCRIPTS : undefined;
  for (const folder of explicit ? [explicit] : [fromDeveloper, OWN_SCRIPTS]) {
    if (folder && (await isFolder(folder))) return folder;
  }
  throw new Error('desktop-helper-scripts-missing');
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    status => status.isDirectory(),
    () => false,
  );
}
