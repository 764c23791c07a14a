/** Every family of port methods that this build serves, with the function that builds it. */
import type { PORT_ARGUMENTS, PortHandlers } from '../../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { agentMethods } from './agent.ts';
import { authMethods } from './auth.ts';
import { balanceMethods } from './balance.ts';
import { catalogMethods } from './catalog.ts';
import { decisionsMethods } from './decisions.ts';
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
  agent: agentMethods,
  auth: authMethods,
  balance: balanceMethods,
  catalog: catalogMethods,
  decisions: decisionsMethods,
  files: filesMethods,
  folders: foldersMethods,
  sandbox: sandboxMethods,
  settings: settingsMethods,
  update: updateMethods,
  usage: usageMethods,
};
