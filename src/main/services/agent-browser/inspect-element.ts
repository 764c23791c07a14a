/** Reads the element at a point of a page, for a user who points at it. */
import { isRecord } from '../../../shared/unknown-values.ts';
import type { DevToolsChannel } from '../../../shell/guest-pages.ts';
import { describeElement } from './describe-element.ts';
import { callOn, mainFrameOf, textOf } from './protocol-calls.ts';

export interface InspectOptions {
  /** A page of the task's own may tell which component of its code draws the element. */
  readonly own: boolean;
  /** Leaves out text, markup and styles: quick enough to follow the pointer. */
  readonly light?: boolean;
}

/** What the page answers: nothing of it is known yet. Null where there is no element. */
export async function inspectAt(
  channel: DevToolsChannel,
  x: number,
  y: number,
  { own, light = false }: InspectOptions,
): Promise<unknown> {
  // The scripts of a foreign page can't reach the world in which we look, nor lie to us there.
  const contextId = own ? undefined : await isolatedWorld(channel);
  if (!own && contextId === undefined) return null;
  const { result } = await channel.send('Runtime.evaluate', {
    expression: `document.elementFromPoint(${x.toFixed(1)}, ${y.toFixed(1)})`,
    ...(contextId !== undefined && { contextId }),
  });
  const objectId = isRecord(result) ? textOf(result.objectId) : '';
  if (objectId === '') return null;
  try {
    return (await callOn(channel, objectId, describeElement, own, light)) ?? null;
  } finally {
    await channel.send('Runtime.releaseObject', { objectId }).catch(() => {});
  }
}

async function isolatedWorld(channel: DevToolsChannel): Promise<number | undefined> {
  const frameId = await mainFrameOf(channel);
  if (frameId === undefined) return undefined;
  const { executionContextId } = await channel.send('Page.createIsolatedWorld', {
    frameId,
    worldName: 'tarn-inspect',
  });
  return typeof executionContextId === 'number' ? executionContextId : undefined;
}
