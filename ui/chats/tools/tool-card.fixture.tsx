/** One step, as the test describes it. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { ToolCard } from './tool-card.tsx';
import '../../tokens.css';
import '../../base.css';

const { app } = await startScriptedWindow({ 'settings.load': { language: 'en' } });
const root = createRoot(document.getElementById('root') as HTMLElement);
const STEP: ToolPart = {
  type: 'tool',
  id: 't',
  kind: 'shell',
  title: 'Step',
  status: 'completed',
  details: {},
  startedAt: 0,
  endedAt: 0,
};

Object.assign(window, {
  show: (fields: Partial<ToolPart>, embedded: boolean) =>
    flushSync(() =>
      root.render(
        <AppProvider value={{ app }}>
          <ToolCard part={{ ...STEP, ...fields }} embedded={embedded} />
        </AppProvider>,
      ),
    ),
  /** What copying the element's whole text puts on the clipboard. */
  copied(selector: string): string {
    const lines = [...document.querySelectorAll(selector)];
    const [first, last] = [lines[0], lines.at(-1)];
    if (!first || !last) return '';
    getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length);
    const clipboardData = new DataTransfer();
    first.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
    return clipboardData.getData('text/plain');
  },
});
