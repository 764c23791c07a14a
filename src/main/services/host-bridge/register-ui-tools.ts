import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';

export function registerUiTools(_server: McpServer): void {
  throw new Error('ui-tools-not-built');
}
