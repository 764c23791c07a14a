/** What a user who points at a page sees of it: a still picture, and the element under the pointer. */
import { setTimeout as delay } from 'node:timers/promises';
import type { AnnotationFrame, AnnotationTarget } from '../../../domain/browser/agent-tab.ts';
import type { ElementBox, PageElement } from '../../../domain/browser/page-elements.ts';
import { isServerHere } from '../../../shared/loopback.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { GuestPage } from '../../../shell/guest-pages.ts';
import { log } from '../log/log.ts';
import type { Previews } from '../previews/previews.ts';
import type { AgentPage } from './agent-page.ts';
import { inspectAt } from './inspect-element.ts';
import { pictureOf } from './page-picture.ts';
import { layoutViewport } from './protocol-calls.ts';
import { readElementBox, readPageElement } from './read-page-element.ts';

const TAB_TIMEOUT_MS = 30_000;

export interface AnnotationReadsOptions {
  readonly previews: Pick<Previews, 'owns'>;
  readonly agentPage: (chatId: string) => AgentPage | undefined;
  /** A page that the user has opened in the window that asks. */
  readonly tab: (id: number) => GuestPage | undefined;
}

export class AnnotationReads {
  readonly #options: AnnotationReadsOptions;

  constructor(options: AnnotationReadsOptions) {
    this.#options = options;
  }

  async frame(target: AnnotationTarget): Promise<AnnotationFrame | null> {
    return this.#read(target, async guest => {
      const [picture, viewport] = await Promise.all([
        pictureOf(guest),
        layoutViewport(guest.devtools),
      ]);
      return { image: `data:image/png;base64,${picture}`, ...viewport };
    });
  }

  async inspect(target: AnnotationTarget, x: number, y: number): Promise<PageElement | null> {
    const place = `${Math.round(x)},${Math.round(y)} of ${target.kind}`;
    return this.#read(
      target,
      async guest => {
        const { url } = guest.state;
        const answer = await inspectAt(guest.devtools, x, y, { own: this.#isOwn(url) });
        const element = readPageElement(answer, url);
        if (element) return element;
        throw new Error(
          answer === null ? 'nothing there' : `the page answered no element (${typeof answer})`,
        );
      },
      reason => log(`annotation: no element at ${place}: ${reason}`),
    );
  }

  /** Asked for whenever the pointer moves: it fails in silence. */
  async box(target: AnnotationTarget, x: number, y: number): Promise<ElementBox | null> {
    return this.#read(
      target,
      async guest => {
        const { url } = guest.state;
        const options = { own: this.#isOwn(url), light: true };
        return readElementBox(await inspectAt(guest.devtools, x, y, options), url);
      },
      () => {},
    );
  }

  async #read<Result>(
    target: AnnotationTarget,
    read: (guest: GuestPage) => Promise<Result>,
    onFailure = (reason: string): void => log(`annotation: ${reason}`),
  ): Promise<Result | null> {
    try {
      if (target.kind === 'agent') {
        const page = this.#options.agentPage(target.chatId);
        return page ? await page.bounded(read(page.guest)) : null;
      }
      const tab = this.#options.tab(target.contentsId);
      return tab ? await readTab(tab, read) : null;
    } catch (error) {
      onFailure(messageOf(error));
      return null;
    }
  }

  /** Made by the user or the agent: it may tell which of its components draws an element. */
  #isOwn(url: string): boolean {
    return this.#options.previews.owns(url) || isServerHere(url);
  }
}

async function readTab<Result>(
  tab: GuestPage,
  read: (guest: GuestPage) => Promise<Result>,
): Promise<Result> {
  const timeUp = new AbortController();
  const { signal } = timeUp;
  try {
    return await Promise.race([
      read(tab),
      delay(TAB_TIMEOUT_MS, undefined, { ref: false, signal }).then(() => {
        throw new Error('The page did not answer');
      }),
    ]);
  } finally {
    timeUp.abort();
  }
}
