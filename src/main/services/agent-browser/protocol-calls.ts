/** Runs functions inside a page over the protocol, and reads what comes back by value. */
import { isRecord } from '../../../shared/unknown-values.ts';
import type { DevToolsChannel } from '../../../shell/guest-pages.ts';

/**
 * A function that runs in the page: it sees the page's objects and its own arguments, and nothing
 * of this file or any other.
 */
export type PageFunction = (this: never, ...args: never[]) => unknown;

/** With the object as `this`; gives a copy of what the function returned. */
export async function callOn(
  channel: DevToolsChannel,
  objectId: string,
  pageFunction: PageFunction,
  ...args: readonly unknown[]
): Promise<unknown> {
  const { result } = await channel.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: String(pageFunction),
    arguments: args.map(value => ({ value })),
    returnByValue: true,
  });
  return valueIn(result);
}

export async function evaluateIn(
  channel: DevToolsChannel,
  pageFunction: PageFunction,
): Promise<unknown> {
  const { result } = await channel.send('Runtime.evaluate', {
    expression: `(${pageFunction})()`,
    returnByValue: true,
    awaitPromise: true,
    userGesture: false,
  });
  return valueIn(result);
}

export interface ViewportSize {
  readonly width: number;
  readonly height: number;
}

/** As the page is laid out now, so that an emulated size counts; at least 1 × 1. */
export async function layoutViewport(channel: DevToolsChannel): Promise<ViewportSize> {
  const size = await evaluateIn(channel, () => [innerWidth, innerHeight]);
  const [width, height] = Array.isArray(size) ? size : [];
  return { width: atLeastOne(width), height: atLeastOne(height) };
}

/** The id of the frame that holds all others; nothing where the page doesn't tell. */
export async function mainFrameOf(channel: DevToolsChannel): Promise<string | undefined> {
  const { frameTree } = await channel.send('Page.getFrameTree');
  const frame = isRecord(frameTree) && isRecord(frameTree.frame) ? frameTree.frame : {};
  return typeof frame.id === 'string' ? frame.id : undefined;
}

export function textOf(value: unknown, fallback = ''): string {
  return typeof value === 'string' ? value : fallback;
}

function valueIn(result: unknown): unknown {
  return isRecord(result) ? result.value : undefined;
}

function atLeastOne(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(1, Math.round(value)) : 1;
}
