/** The browsers of a server: one for each directory in which its agents work. */
import { hash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { remoteBrowserActionSchema } from '../../../src/domain/browser/remote-browser-schema.ts';
import { parsed } from '../answer.ts';
import { ServerBrowser } from './server-browser.ts';

const placeSchema = z.object({ directory: z.string().startsWith('/') });
const actionSchema = placeSchema.extend({ action: remoteBrowserActionSchema });
const inspectSchema = placeSchema.extend({
  point: z.object({ x: z.int().min(0), y: z.int().min(0), light: z.boolean() }),
});

export class Browsers implements AsyncDisposable {
  readonly #folder: string;
  readonly #browsers = new Map<string, ServerBrowser>();

  constructor(folder: string) {
    this.#folder = folder;
  }

  readonly operations = {
    'browser.view': (payload: unknown) => this.#at(payload).view(),

    'browser.action': async (payload: unknown) => {
      const browser = this.#at(payload);
      const { instanceId, expectedRevision, ...deed } = parsed(actionSchema, payload).action;
      await browser.act(instanceId, expectedRevision, deed);
      return browser.view();
    },

    'browser.inspect': async (payload: unknown) => {
      const { x, y, light } = parsed(inspectSchema, payload).point;
      return { element: await this.#at(payload).inspect(x, y, light) };
    },

    'browser.clear': async (payload: unknown) => {
      const browser = this.#at(payload);
      await browser.close();
      await rm(join(this.#folder, browser.scope), { recursive: true, force: true });
      return { cleared: true };
    },
  };

  async [Symbol.asyncDispose](): Promise<void> {
    await Promise.all([...this.#browsers.values()].map(browser => browser.close()));
  }

  #at(payload: unknown): ServerBrowser {
    const { directory } = parsed(placeSchema, payload);
    const scope = hash('sha256', directory);
    const browser =
      this.#browsers.get(scope) ?? new ServerBrowser(scope, join(this.#folder, scope));
    this.#browsers.set(scope, browser);
    return browser;
  }
}
