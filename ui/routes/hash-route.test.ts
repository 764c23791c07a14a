import { expect, test } from 'vitest';
import { parseHashRoute } from './hash-route.ts';

test.each([
  ['', { name: 'app' }],
  ['#/settings', { name: 'app' }],
  ['#/signin', { name: 'signin' }],
  ['#signin?x=1', { name: 'signin' }],
  ['#/onboarding/extra', { name: 'onboarding' }],
  ['#/storybook', { name: 'storybook', preset: null }],
  ['#storybook/%E0%A4%A', { name: 'storybook', preset: '%E0%A4%A' }],
  ['#state/a%20b', { name: 'state', preset: 'a b' }],
  ['#state', { name: 'app' }],
])('the address fragment "%s" chooses the right screen', (fragment, route) => {
  expect(parseHashRoute(fragment)).toEqual(route);
});
