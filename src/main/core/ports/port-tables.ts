/** Every family of port methods that this build serves, with the function that builds it. */
import type { PORT_ARGUMENTS, PortHandlers } from '../../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { authMethods } from './auth.ts';
import { balanceMethods } from './balance.ts';
import { catalogMethods } from './catalog.ts';
import { filesMethods } from './files.ts';
import { foldersMethods } from './folders.ts';
import { sandboxMethods } from './sandbox.ts';
import { settingsMethods } from './settings.ts';
import { updateMethods } from './update.ts';
import { usageMethods } from './usage.ts';

type PortTables = {
  readonly [Family in keyof typeof PORT_ARGUMENTS]: (context: PortContext) => PortHandlers<Family>;
};

export const PORT_TABLES: PortTables = {
  auth: authMethods,
  balance: balanceMethods,
  catalog: catalogMethods,
  files: filesMethods,
  folders: foldersMethods,
  sandbox: sandboxMethods,
  settings: settingsMethods,
  update: updateMethods,
  usage: usageMethods,
};
