import { describe, expect, test } from 'vitest';
import { remoteBrowserActionSchema, remoteBrowserViewSchema } from './remote-browser-schema.ts';

const fence = { scope: 'a'.repeat(64), instanceId: 'b'.repeat(32) };
const LARGEST_IMAGE = 699_052;
const view = {
  ...fence,
  revision: 1,
  status: 'ready',
  url: 'https://example.org/',
  title: '',
  viewport: { width: 1280, height: 720 },
  image: { mime: 'image/jpeg', data: 'A'.repeat(LARGEST_IMAGE) },
  tabs: [{ id: '0', title: '', url: 'about:blank' }],
  activeTabId: '0',
  canGoBack: false,
  canGoForward: false,
};

test('a view without a dialog has none', () => {
  expect(remoteBrowserViewSchema.parse(view).dialog).toBeNull();
});

test.each([
  ['ready without a picture', { image: null }],
  ['ready with a tab that it lacks', { activeTabId: '1' }],
  ['too large a picture', { image: { mime: 'image/jpeg', data: 'A'.repeat(LARGEST_IMAGE + 1) } }],
  ['a picture of another kind', { image: { mime: 'image/png', data: 'AAAA' } }],
  ['a field of its own', { cookies: [] }],
  ['an address with a password', { url: 'https://me:secret@example.org/' }],
])('a view is refused: %s', (_, change) => {
  expect(remoteBrowserViewSchema.safeParse({ ...view, ...change }).success).toBe(false);
});

describe('an action', () => {
  test.each([
    [true, { kind: 'click', x: 1279, y: 719 }],
    [false, { kind: 'click', x: 1280, y: 0 }],
    [false, { kind: 'scroll', deltaY: 2001 }],
    [true, { kind: 'selectTab', id: '99' }],
    [false, { kind: 'selectTab', id: '07' }],
    [false, { kind: 'closeTab', id: '100' }],
    [true, { kind: 'navigate', url: 'about:blank' }],
    [false, { kind: 'navigate', url: 'file:///etc/passwd' }],
    [false, { kind: 'navigate', url: 'https://example.org/a b' }],
    [false, { kind: 'type', text: '' }],
    [false, { kind: 'type', text: 'a\0b' }],
    [false, { kind: 'key', key: 'F12' }],
    [false, { kind: 'reload', url: 'https://example.org/' }],
  ])('passes: %s %j', (passes, action) => {
    const aimed = { ...fence, expectedRevision: 1, ...action };
    expect(remoteBrowserActionSchema.safeParse(aimed).success).toBe(passes);
  });
});
