/**
 * Drives the real application, for tests and for people. Its pages answer, its data is on disk,
 * its processes can be killed; nothing in it knows that it is being driven.
 */
import { writeFileSync } from 'node:fs';
import { type AppOptions, AppProcess } from './app-process.ts';
import { keyEvents } from './keyboard.ts';
import { answering, clickablePlace, type PageAnswer, sourceOf, unpack } from './page-source.ts';

const ELEMENT_LIMIT = 5000;

/** Settles when the first window has its page. With `await using` the application always ends. */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const app = new App(options);
  try {
    await app.loaded;
    return app;
  } catch (error) {
    await app.kill();
    throw error;
  }
}

interface Evaluation {
  readonly result: { readonly value: PageAnswer };
  readonly exceptionDetails?: { readonly exception: { readonly description: string } };
}

export class App extends AppProcess {
  /** A port call made by the page: `call('update.state')`. */
  async call(method: string, ...args: readonly unknown[]): Promise<unknown> {
    return this.evaluate(`tarn.ports.${method}(${args.map(sourceOf).join()})`);
  }

  /** The value of an expression in the page; promises are waited for. */
  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = (await this.devtools('Runtime.evaluate', {
      expression: answering(expression),
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })) as Evaluation;
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description);
    if ('failure' in result.value) throw new Error(result.value.failure);
    return unpack(result.value.value);
  }

  /** A key as people name it, with its modifiers: "Enter", "Control+Shift+K". */
  async press(keys: string): Promise<void> {
    for (const event of keyEvents(keys)) await this.devtools('Input.dispatchKeyEvent', event);
  }

  async type(text: string): Promise<void> {
    for (const sign of text) await this.press(sign === '\n' ? 'Enter' : sign);
  }

  /** Waits until the element can be clicked. */
  async click(selector: string): Promise<void> {
    const place = await this.evaluate(clickablePlace(selector, ELEMENT_LIMIT));
    const [x, y] = place as readonly [number, number];
    for (const type of ['mouseMoved', 'mousePressed', 'mouseReleased']) {
      const button = type === 'mouseMoved' ? 'none' : 'left';
      await this.devtools('Input.dispatchMouseEvent', { type, x, y, button, clickCount: 1 });
    }
  }

  /** Files dragged from another program and let go over the middle of the page. */
  async drop(files: readonly string[]): Promise<void> {
    const [x, y] = (await this.evaluate('[innerWidth / 2, innerHeight / 2]')) as [number, number];
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop']) {
      await this.devtools('Input.dispatchDragEvent', { type, x, y, data });
    }
  }

  async screenshot(file: string): Promise<void> {
    const picture = (await this.devtools('Page.captureScreenshot')) as { readonly data: string };
    writeFileSync(file, picture.data, 'base64');
  }
}
