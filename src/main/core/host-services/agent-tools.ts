/** The application's own tools for agents. They load with the bridge that serves them. */
import type { HostBridgeOptions } from '../../services/host-bridge/host-bridge.ts';

/** Loads the code of some tools, and gives what registers them with each new session of an engine. */
export type LoadTools = () => Promise<NonNullable<HostBridgeOptions['registerTools']>>;

/** Knows what the agents at work can see. */
export interface FileJudge {
  seesFile(toolSession: string, path: string): Promise<boolean>;
}

export function uiTools(agent: () => FileJudge | undefined): LoadTools {
  return async () => {
    const { registerUiTools } = await import('../../services/host-bridge/register-ui-tools.ts');
    return (mcp, toolSession) =>
      registerUiTools(mcp, async path => (await agent()?.seesFile(toolSession, path)) ?? false);
  };
}
