/** The tools that open a page, and bring it before the user. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { z } from 'zod';
import { isWebAddress } from '../../../../domain/browser/guest-addresses.ts';
import { answer, type BrowserToolServices, isOwnPage, snapshotAnswer } from './tool-services.ts';

export function registerOpeningTools(mcp: McpServer, services: BrowserToolServices): void {
  const { run, previews, show } = services;

  mcp.registerTool(
    'preview_open',
    {
      description:
        'Show a generated local HTML file in the agent tab of the Browser panel and verify it. Use an absolute file path in this task, not file://.',
      inputSchema: { path: z.string().min(1).max(4096) },
    },
    ({ path }, { signal }) =>
      run(signal, async (task, page, assertCurrent) => {
        const file = await task.resolveFile(path);
        assertCurrent();
        const url = await previews.open(file);
        await page.load(url, signal, assertCurrent);
        assertCurrent();
        const snapshot = await snapshotAnswer(page);
        assertCurrent();
        show(task.chatId, url);
        return snapshot;
      }),
  );

  mcp.registerTool(
    'browser_navigate',
    {
      description:
        "Open an HTTP(S) page in the agent tab, e.g. the URL host_server_start returned. Does not control the user's Chrome or the desktop.",
      inputSchema: { url: z.url().max(8192) },
    },
    ({ url }, { signal }) =>
      run(signal, async (task, page, assertCurrent) => {
        const { isolation, network } = task.settings;
        const isOwn = isOwnPage(services, task, url);
        if (isolation === 'vm' && !isOwn) {
          throw new Error(
            'Use the sandbox browser_* tools for web navigation; use host_preview_open for local HTML and the URL host_server_start gave for a dev server.',
          );
        }
        if (!isWebAddress(url) && !previews.owns(url)) {
          throw new Error(
            'Only HTTP(S) and the pages host_preview_open gave are allowed; use host_preview_open for local HTML.',
          );
        }
        if (network.mode === 'off' && !isOwn) {
          throw new Error('Network is disabled for this task');
        }
        await page.load(url, signal, assertCurrent);
        return snapshotAnswer(page);
      }),
  );
}

export function registerPanelTools(
  mcp: McpServer,
  { run, previews, show }: BrowserToolServices,
): void {
  mcp.registerTool(
    'browser_show',
    { description: 'Bring the agent tab to the front of the Browser panel for the user.' },
    ({ signal }) =>
      run(signal, async ({ chatId }, { url }) => {
        if (!isWebAddress(url) && !previews.owns(url)) throw new Error('Navigate to a page first');
        show(chatId, url);
        return answer(`Shown in the agent tab of the Browser panel: ${url}`);
      }),
  );
}
