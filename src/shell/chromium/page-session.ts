import { SHELL_FUNCTIONS } from '../page/messages.ts';
import type { ProtocolSession } from './protocol-connection.ts';
import { BRIDGE_WORLD } from './window-scripts.ts';

/** Asks a page for all that its window will hear of, before there is a window that listens. */
export function turnOnPageEvents(session: ProtocolSession): void {
  for (const name of Object.values(SHELL_FUNCTIONS)) {
    session.tell('Runtime.addBinding', { name, executionContextName: BRIDGE_WORLD });
  }
  session.tell('Page.enable');
  session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
  session.tell('Runtime.enable');
  session.tell('Log.enable');
}
