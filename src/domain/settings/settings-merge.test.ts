import { expect, test } from 'vitest';
import { mergeSettings } from './settings-merge.ts';

const baseline = {
  theme: 'light',
  language: 'ru',
  network: { mode: 'full', allowlist: ['a.org'] },
};

test.each([
  [
    'changes of different settings',
    { ...baseline, theme: 'dark', density: 'compact' },
    { ...baseline, language: 'en' },
    { ...baseline, theme: 'dark', density: 'compact', language: 'en' },
  ],
  [
    'changes inside one setting',
    { ...baseline, network: { mode: 'off', allowlist: ['a.org'] } },
    { ...baseline, network: { mode: 'full', allowlist: ['b.org'] } },
    { ...baseline, network: { mode: 'off', allowlist: ['b.org'] } },
  ],
  [
    'the same change twice',
    { ...baseline, theme: 'dark' },
    { ...baseline, theme: 'dark' },
    { ...baseline, theme: 'dark' },
  ],
  [
    'a removed setting',
    { ...baseline, language: 'en' },
    { theme: 'light', network: baseline.network },
    'settings-conflict',
  ],
  [
    'a setting changed to two values',
    { ...baseline, theme: 'dark' },
    { ...baseline, theme: 'system' },
    'settings-conflict',
  ],
  [
    'a list changed twice',
    { ...baseline, network: { mode: 'full', allowlist: ['a.org', 'b.org'] } },
    { ...baseline, network: { mode: 'full', allowlist: ['a.org', 'c.org'] } },
    'settings-conflict',
  ],
])('merging %s', (_, current, incoming, expected) => {
  const merge = () => mergeSettings<object>(current, incoming, baseline);
  if (typeof expected === 'string') expect(merge).toThrow(expected);
  else expect(merge()).toEqual(expected);
});

test('a page that rebases its own changes keeps them, and what nobody disputes', () => {
  const current = { ...baseline, theme: 'dark', language: 'en' };
  const incoming = { ...baseline, theme: 'system' };
  expect(mergeSettings(current, incoming, baseline, true)).toEqual({
    ...baseline,
    theme: 'system',
    language: 'en',
  });
});

test('entries that users name like inherited members are merged as any other', () => {
  const current = JSON.parse('{"chatProjects":{"constructor":"/a","__proto__":"/b"}}');
  const merged = mergeSettings(current, { chatProjects: { own: '/c' } }, { chatProjects: {} });
  expect(JSON.stringify(merged)).toBe(
    '{"chatProjects":{"constructor":"/a","__proto__":"/b","own":"/c"}}',
  );
});
