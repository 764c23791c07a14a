/** The tools for what surrounds a page: its history, its size and its colours. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { z } from 'zod';
import type { AgentPage } from '../agent-page.ts';
import { mainFrameOf } from '../protocol-calls.ts';
import { answer, type BrowserToolServices, snapshotAnswer } from './tool-services.ts';

export function registerPageControls(mcp: McpServer, { run }: BrowserToolServices): void {
  mcp.registerTool(
    'browser_navigate_back',
    { description: "Go back in the tab's history." },
    ({ signal }) =>
      run(signal, async (_, page) => {
        if (!page.guest.state.canGoBack) throw new Error('Nothing to go back to');
        await goBack(page);
        return snapshotAnswer(page);
      }),
  );
  mcp.registerTool(
    'browser_resize',
    {
      description: 'Set the viewport in CSS pixels to check a responsive layout.',
      inputSchema: { width: z.int().min(320).max(2560), height: z.int().min(240).max(1600) },
    },
    ({ width, height }, { signal }) =>
      run(signal, async (_, page) => {
        await page.bounded(page.tools.resize(width, height));
        if (!page.window) page.guest.resize(width, height);
        return snapshotAnswer(page);
      }),
  );
  mcp.registerTool(
    'browser_emulate_media',
    {
      description:
        'Emulate a light or dark color scheme and, on this computer, a device size (mobile 375, tablet 768, desktop).',
      inputSchema: {
        preset: z.enum(['mobile', 'tablet', 'desktop']).optional(),
        colorScheme: z.enum(['light', 'dark', 'no-preference']).optional(),
      },
    },
    ({ preset, colorScheme }, { signal }) =>
      run(signal, async (_, page) => {
        const scheme = colorScheme === 'no-preference' ? 'none' : colorScheme;
        return answer(await page.bounded(page.tools.emulate(preset, scheme)));
      }),
  );
}

const ARRIVALS: readonly string[] = ['Page.frameStoppedLoading', 'Page.navigatedWithinDocument'];

/** Until the earlier page stands, which may be only another place in the same document. */
async function goBack(page: AgentPage): Promise<void> {
  const { devtools } = page.guest;
  const frame = await page.bounded(mainFrameOf(devtools));
  const arrived = Promise.withResolvers<void>();
  const stopListening = devtools.on((method, { frameId }) => {
    // The frames in the page load and go elsewhere all the time.
    if (frameId === frame && ARRIVALS.includes(method)) arrived.resolve();
  });
  try {
    page.guest.back();
    await page.bounded(arrived.promise);
  } finally {
    stopListening();
  }
}
