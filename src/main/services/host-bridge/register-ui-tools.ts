/**
 * The tools with which the agent puts cards into its chat. Here their input is only checked, against
 * the whole schema: the card is made later, from the engine's record of the finished call.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { UI_DESCRIPTIONS, UI_SCHEMAS, UI_TOOLS, type UiTool } from '../../../shared/ui-tools.ts';

const ANSWERS: Readonly<Record<UiTool, string>> = {
  recap: 'ok: the recap is shown below your turn. End the turn now.',
  chapter: 'ok: the chapter is marked.',
  show: 'ok: the pane opens for the user if this chat is on screen, a link otherwise.',
  widget: 'ok: the widget is shown in the feed.',
  send_file: 'ok: the file is handed to the user with a notification.',
  propose_task: 'ok: the proposal card is in the feed; the user decides whether to start it.',
};

export function registerUiTools(server: McpServer): void {
  for (const tool of UI_TOOLS) {
    const answer: CallToolResult = { content: [{ type: 'text', text: ANSWERS[tool] }] };
    const description = UI_DESCRIPTIONS[tool];
    const inputSchema = UI_SCHEMAS[tool];
    server.registerTool(`ui_${tool}`, { description, inputSchema }, () => answer);
  }
}
