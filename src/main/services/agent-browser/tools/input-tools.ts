/** The tools that use a page as a person does. On pages that aren't the task's own they ask first. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { z } from 'zod';
import type { AgentPage } from '../agent-page.ts';
import type { BrowsingTask } from '../browser-task.ts';
import { REF } from '../page-tools.ts';
import { type BrowserToolServices, isOwnPage, snapshotAnswer } from './tool-services.ts';

const ref = z.string().regex(REF);
const wheelSteps = z.int().min(-20_000).max(20_000);

interface Deed {
  readonly kind: 'click' | 'type' | 'key';
  readonly summary: string;
  /** What the user reads of it. */
  readonly detail: object;
}

export function registerInputTools(mcp: McpServer, services: BrowserToolServices): void {
  const { run } = services;

  mcp.registerTool(
    'browser_click',
    {
      description: 'Click an element by ref from the latest snapshot.',
      inputSchema: { ref },
    },
    (target, { signal }) =>
      act(
        signal,
        { kind: 'click', summary: 'Нажатие на элемент веб-страницы', detail: target },
        ({ tools }) => tools.click(target.ref),
      ),
  );
  mcp.registerTool(
    'browser_type',
    {
      description: 'Replace the text of a field by ref from the latest snapshot.',
      inputSchema: { ref, text: z.string().max(32_000) },
    },
    (entry, { signal }) =>
      act(
        signal,
        { kind: 'type', summary: 'Ввод текста на веб-странице', detail: entry },
        ({ tools }) => tools.type(entry.ref, entry.text),
      ),
  );
  mcp.registerTool(
    'browser_press_key',
    {
      description:
        'Press a key or a shortcut in the page: Enter, Escape, Tab, ArrowDown, Control+a.',
      inputSchema: { key: z.string().min(1).max(64) },
    },
    (press, { signal }) =>
      act(
        signal,
        { kind: 'key', summary: 'Нажатие клавиши на веб-странице', detail: press },
        ({ tools }) => tools.key(press.key),
      ),
  );
  mcp.registerTool(
    'browser_mouse_wheel',
    {
      description: 'Scroll the page by pixels (positive deltaY is down).',
      inputSchema: { deltaX: wheelSteps.optional(), deltaY: wheelSteps },
    },
    ({ deltaX = 0, deltaY }, { signal }) =>
      run(signal, async (_, page) => {
        await page.bounded(page.tools.scroll(deltaX, deltaY));
        return snapshotAnswer(page);
      }),
  );

  function act(signal: AbortSignal, deed: Deed, work: (page: AgentPage) => Promise<void>) {
    return run(signal, async (task, page, assertCurrent) => {
      await approveOutside(task, page, deed);
      assertCurrent();
      await page.bounded(work(page));
      return snapshotAnswer(page);
    });
  }

  async function approveOutside(task: BrowsingTask, { url }: AgentPage, deed: Deed) {
    if (isOwnPage(services, task, url)) return;
    await task.approve(deed.summary, JSON.stringify({ url, ...deed.detail }), deed.kind);
  }
}
