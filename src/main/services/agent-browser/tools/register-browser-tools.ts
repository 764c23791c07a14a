/** The tools with which agents browse. The engine puts "host_" before each name. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { registerInputTools } from './input-tools.ts';
import { registerInspectionTools, registerReadingTools } from './inspection-tools.ts';
import { registerOpeningTools, registerPanelTools } from './opening-tools.ts';
import { registerPageControls } from './page-controls.ts';
import type { BrowserToolServices } from './tool-services.ts';

/** In the order in which agents read of them. */
export function registerBrowserTools(mcp: McpServer, services: BrowserToolServices): void {
  registerOpeningTools(mcp, services);
  registerReadingTools(mcp, services);
  registerInputTools(mcp, services);
  registerPageControls(mcp, services);
  registerInspectionTools(mcp, services);
  registerPanelTools(mcp, services);
}
