/** Every port method under its full name, ready to be called with the arguments of a caller. */
import type { PortMethodName } from '../../shared/ports-api.ts';
import { strictLimitsOfCall } from './call-limits.ts';
import { refuseLocally } from './local-execution.ts';
import { type ArgumentTable, PORT_ARGUMENTS, validatePortArguments } from './port-arguments.ts';
import type { PortContext, PortFamily, PortHandler } from './port-context.ts';
import { PORT_TABLES } from './port-tables.ts';

type PortEntry = (args: readonly unknown[]) => Promise<unknown>;
export type MethodTable = ReadonlyMap<string, PortEntry>;

/** They act on this computer itself: no use, or a danger, where the core only hosts others. */
const LOCAL_ONLY_METHODS: ReadonlySet<string> = new Set<PortMethodName>([
  'sandbox.recreate',
  'sandbox.reinstallHarness',
  'sandbox.restart',
  'sandbox.fixFirewall',
  'sandbox.confirmHostAccess',
  'onboarding.request',
  'onboarding.openSettings',
  'onboarding.relaunch',
  'scheduled.create',
  'scheduled.update',
  'scheduled.runNow',
  'scheduled.remove',
  'skills.list',
  'skills.read',
  'skills.save',
  'skills.remove',
  'skills.setEnabled',
  'skills.scanImports',
  'skills.import',
  'memory.saveInstructions',
  'folders.revoke',
  'settings.connectConnector',
  'settings.disconnectConnector',
  'settings.scanConnectorImports',
  'settings.importConnector',
  'remoteControl.setPolicy',
  'remoteControl.beginWebApprovals',
  'remoteControl.confirmWebApprovals',
  'files.showInFolder',
  'files.copyFile',
]);

export interface PortDefinitions {
  readonly families: Readonly<Record<string, PortFamily>>;
  readonly arguments: ArgumentTable;
}

export function methodTable(
  context: PortContext,
  strictLimits: () => boolean = strictLimitsOfCall,
  ports: PortDefinitions = { families: PORT_TABLES, arguments: PORT_ARGUMENTS },
): MethodTable {
  const { settings } = context;
  const { arguments: parsers } = ports;
  const table = new Map<string, PortEntry>();
  for (const [family, build] of Object.entries(ports.families)) {
    for (const [method, handler] of Object.entries(build(context))) {
      if (!method.startsWith(`${family}.`)) throw new Error(`port method misplaced: ${method}`);
      const refused = !context.platform.localExecution && LOCAL_ONLY_METHODS.has(method);
      table.set(method, refused ? refuseLocally : entry(method, handler));
    }
  }
  return table;

  function entry(method: string, handler: PortHandler): PortEntry {
    return async args => {
      const parsed = validatePortArguments(method, args, strictLimits(), parsers, settings.doc);
      // The types of the tables hold a method's parsers and its handler together.
      return handler(...(parsed as never[]));
    };
  }
}
