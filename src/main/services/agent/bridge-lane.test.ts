import { expect, test } from 'vitest';
import { BridgeLane } from './bridge-lane.ts';

test('who waits for a tool comes next when its call has arrived, or never will', async () => {
  const lane = new BridgeLane(50);
  const came: string[] = [];
  const wait = (name: string, takesLane: boolean) =>
    lane.whenFree('tool', () => {
      came.push(name);
      if (takesLane) lane.grant('tool', name);
      return takesLane;
    });
  wait('at once', true);
  wait('given up meanwhile', false);
  wait('next', true);
  wait('last', true);
  expect(came).toEqual(['at once']);
  expect(lane.claim('tool')).toBe('at once');
  expect(came).toEqual(['at once', 'given up meanwhile', 'next']);
  await expect.poll(() => came.at(-1)).toBe('last');
  expect(lane.claim('tool')).toBe('last');
  expect(lane.claim('tool')).toBeNull();
});
