import { expect, test } from 'vitest';
import { agentTabAction, annotationTarget, pagePoint, tabBounds } from './browser-panel.ts';
import { IpcValidationError } from './ipc-validate.ts';

const bounds = { x: -10_000, y: 0.5, width: 20_000, height: 0 };
const NO_BOUNDS = 'bounds are not a rectangle';
const NO_TARGET = 'target is not a page of the Browser panel';
const NO_ACTION = 'action is not an action of the agent tab';

test.each<[value: unknown, check: (value: unknown) => unknown]>([
  [bounds, tabBounds],
  [null, tabBounds],
  [{ kind: 'agent', chatId: 'c1' }, annotationTarget],
  [{ kind: 'tab', contentsId: 1 }, annotationTarget],
  [{ kind: 'navigate', url: 'a' }, agentTabAction],
  [{ kind: 'reload' }, agentTabAction],
  [20_000, pagePoint],
])('takes %j', (value, check) => {
  expect(check(value)).toStrictEqual(value);
});

test.each<[value: unknown, reason: string, check: (value: unknown) => unknown]>([
  [{ ...bounds, z: 1 }, NO_BOUNDS, tabBounds],
  [{ ...bounds, x: Number.NaN }, NO_BOUNDS, tabBounds],
  [{ ...bounds, x: -10_001 }, NO_BOUNDS, tabBounds],
  [undefined, NO_BOUNDS, tabBounds],
  [{ kind: 'tab', contentsId: 0 }, NO_TARGET, annotationTarget],
  [{ kind: 'tab', contentsId: 1, chatId: 'c1' }, NO_TARGET, annotationTarget],
  [{ kind: 'agent', chatId: 'c1', contentsId: 1 }, NO_TARGET, annotationTarget],
  [{ kind: 'agent', chatId: '../c1' }, 'chatId is not a folder id', annotationTarget],
  [{ kind: 'navigate', url: '' }, NO_ACTION, agentTabAction],
  [{ kind: 'reload', url: 'a' }, NO_ACTION, agentTabAction],
  [-1, 'point is outside the page', pagePoint],
  [Number.NaN, 'point is outside the page', pagePoint],
])('refuses %j with "%s"', (value, reason, check) => {
  expect(() => check(value)).toThrow(new IpcValidationError(reason));
});
