/** The application's own tools for agents. They load with the bridge that serves them. */
import type { HostBridgeOptions } from '../../services/host-bridge/host-bridge.ts';

/** Loads the code of some tools, and gives what registers them with each new session of an engine. */
export type LoadTools = () => Promise<NonNullable<HostBridgeOptions['registerTools']>>;

export const loadUiTools: LoadTools = async () =>
  (await import('../../services/host-bridge/register-ui-tools.ts')).registerUiTools;
