/**
 * The tools with which the agent puts cards into its chat. Here their input is only checked, against
 * the whole schema: the card is made later, from the engine's record of the finished call.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import { UI_DESCRIPTIONS, UI_SCHEMAS, UI_TOOLS, type UiTool } from '../../../shared/ui-tools.ts';

const ANSWERS: Readonly<Record<UiTool, string>> = {
  recap: 'ok: the recap is shown below your turn. End the turn now.',
  chapter: 'ok: the chapter is marked.',
  show: 'ok: the pane opens for the user if this chat is on screen, a link otherwise.',
  widget: 'ok: the widget is shown in the feed.',
  send_file: 'ok: the file is handed to the user with a notification.',
  propose_task: 'ok: the proposal card is in the feed; the user decides whether to start it.',
};

/** `seesFile` tells whether the calling agent finds a file there. */
export function registerUiTools(
  server: McpServer,
  seesFile: (path: string) => Promise<boolean>,
): void {
  for (const tool of UI_TOOLS) {
    const schema = UI_SCHEMAS[tool];
    const config = { description: UI_DESCRIPTIONS[tool], inputSchema: shownOnly(schema) };
    server.registerTool(`ui_${tool}`, config, async input => {
      const { error } = schema.safeParse(input);
      if (error) return refusal(faultsIn(error));
      if (tool === 'send_file') {
        const { path } = UI_SCHEMAS.send_file.parse(input);
        if (!(await seesFile(path))) return refusal(`path: there is no file ${path}`);
      }
      return answer(ANSWERS[tool]);
    });
  }
}

/** The model reads it, but the package of the protocol, which words faults in its own way, does not. */
function shownOnly(schema: z.ZodObject): z.ZodObject {
  return z.looseObject({}).meta(z.toJSONSchema(schema, { target: 'draft-7', io: 'input' }));
}

function faultsIn({ issues }: z.ZodError): string {
  return issues
    .map(({ path, message }) => `${path.join('.') || 'arguments'}: ${message}`)
    .join('; ');
}

function refusal(text: string): CallToolResult {
  return { ...answer(text), isError: true };
}

function answer(text: string): CallToolResult {
  return { content: [{ type: 'text', text }] };
}
