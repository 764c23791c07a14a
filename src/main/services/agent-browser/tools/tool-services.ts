import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type { Previews } from '../../previews/previews.ts';
import type { AgentPage } from '../agent-page.ts';
import { type BrowsingTask, isChatServer } from '../browser-task.ts';

/** The work of one call. `assertCurrent` fails once the call, or the page, is no longer the chat's. */
export type ToolRun = (
  task: BrowsingTask,
  page: AgentPage,
  assertCurrent: () => void,
) => Promise<CallToolResult>;

export interface BrowserToolServices {
  /** Finds the task that calls and its page, and waits for its turn. Never fails. */
  run(signal: AbortSignal, action: ToolRun): Promise<CallToolResult>;
  readonly previews: Pick<Previews, 'owns' | 'open'>;
  readonly show: (chatId: string, url: string) => void;
  /** Where the page finds an address of the application's own that it was sent to. */
  readonly frameAddress: (url: string) => string;
}

/** What the agent has made itself, a preview or a server of the task, it may use without asking. */
export function isOwnPage(
  { previews }: Pick<BrowserToolServices, 'previews'>,
  task: BrowsingTask,
  url: string,
): boolean {
  return previews.owns(url) || isChatServer(task, URL.parse(url));
}

export function answer(text: string): CallToolResult {
  return { content: [{ type: 'text', text }] };
}

export async function snapshotAnswer(page: AgentPage): Promise<CallToolResult> {
  return answer(await page.snapshot());
}
