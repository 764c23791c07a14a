import { fileURLToPath } from 'node:url';
import { isFolder } from '../../../../../shared/node/file-kinds.ts';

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
