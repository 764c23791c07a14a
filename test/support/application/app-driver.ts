/**
 * `app.ts` preloads this into the real application: it reaches the windows as developer tools do,
 * and talks over the channel to the parent process. The application itself knows nothing of it.
 */
import { isMainThread } from 'node:worker_threads';
import type { ChromiumWindow } from '../../../src/shell/chromium/chromium-window.ts';

export interface ToApp {
  readonly id: number;
  readonly method: string;
  readonly params: object;
}

export type FromApp =
  | { readonly type: 'loaded' }
  | { readonly type: 'port-event'; readonly event: string }
  | { readonly type: 'console'; readonly text: string }
  | { readonly type: 'answer'; readonly id: number; readonly result: unknown }
  | { readonly type: 'failure'; readonly id: number; readonly message: string };

const EVENT_FUNCTION = 'portEventForTests';

/** Runs before the page does. The bridge is there by the time that the page's own scripts run. */
const FORWARD_EVENTS = `addEventListener('DOMContentLoaded', () => {
  globalThis.tarn?.ports?.onEvent(event => ${EVENT_FUNCTION}(JSON.stringify(event)));
});`;

// Whatever the application starts with Node.js preloads this file too.
if (isMainThread && process.channel && process.argv[1]?.endsWith('start.js')) await drive();

async function drive(): Promise<void> {
  if (process.env.TARN_VERDAL_TEST_DIGESTS) await import('./known-engine.ts');
  const { shell } = await import('../../../src/main/desktop/desktop-shell.ts');
  const firstPage = () => {
    const [window] = shell.windows as readonly ChromiumWindow[];
    if (!window) throw new Error('the application has no window');
    return window.devtools;
  };

  const openWindow = shell.openWindow.bind(shell);
  shell.openWindow = async options => {
    const window = await openWindow(options);
    await follow(window as ChromiumWindow);
    return window;
  };

  process.on('message', async ({ id, method, params }: ToApp) => {
    try {
      const result = await firstPage().sendRaw(method, params);
      tell({ type: 'answer', id, result });
    } catch (error) {
      tell({ type: 'failure', id, message: String(error) });
    }
  });
  // Whoever ran the application has gone: nobody else would end it.
  process.once('disconnect', () => process.kill(process.pid, 'SIGTERM'));
  process.channel?.unref();

  async function follow(window: ChromiumWindow): Promise<void> {
    const { devtools: page, events } = window;
    events.subscribe(({ type }) => {
      if (type === 'loaded') tell({ type });
    });
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === EVENT_FUNCTION) tell({ type: 'port-event', event: payload });
    });
    page.on('Runtime.consoleAPICalled', ({ args }) => {
      tell({ type: 'console', text: args.map(({ value }) => String(value)).join(' ') });
    });
    await page.sendRaw('Runtime.addBinding', { name: EVENT_FUNCTION });
    // Who measures the page wants it to work as a user's does, for nobody but itself.
    if (process.env.TARN_VERDAL_TEST_EVENTS === 'unheard') return;
    await page.sendRaw('Page.addScriptToEvaluateOnNewDocument', { source: FORWARD_EVENTS });
  }
}

function tell(message: FromApp): void {
  if (process.connected) process.send?.(message);
}
