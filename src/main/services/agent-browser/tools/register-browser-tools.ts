/** The tools with which agents browse. The engine puts "host_" before each name. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { registerInputTools } from './input-tools.ts';
import { registerInspectionTools } from './inspection-tools.ts';
import { registerOpeningTools } from './opening-tools.ts';
import { registerPageControls } from './page-controls.ts';
import type { BrowserToolServices } from './tool-services.ts';

export function registerBrowserTools(mcp: McpServer, services: BrowserToolServices): void {
  registerOpeningTools(mcp, services);
  registerInputTools(mcp, services);
  registerPageControls(mcp, services);
  registerInspectionTools(mcp, services);
}
