import { expect, test } from 'vitest';
import type { HostApp, ScreenState, ScreenWindow } from '../backends/host-backend.ts';
import { accessWarning, categorize, grantOf, refusal, verdictFor } from './access-policy.ts';
import { closedAt, screenMask } from './screen-judgement.ts';
import { switchingChord } from './switching-chords.ts';

const OWN = 7;
const judgement = { self: [OWN], rules: [] };

test.each<[string, Partial<HostApp>]>([
  ['password-manager', { name: 'KeePassXC', bundleId: 'org.keepassxc.keepassxc' }],
  [
    'password-manager',
    { name: 'a', bundleId: 'C:\\Program Files\\KeePass Password Safe 2\\a.exe' },
  ],
  ['password-manager', { name: 'electron', otherNames: ['Bitwarden'] }],
  ['finance', { name: 'tws', bundleId: 'com.ib.tws' }],
  ['other', { name: 'tws', bundleId: 'com.ibx' }],
  ['browser', { name: 'Google Chrome' }],
  ['browser', { name: 'firefox-esr' }],
  ['terminal', { name: 'gnome-terminal-server' }],
  ['terminal', { name: 'kgx' }],
  ['ide', { name: 'IntelliJ IDEA CE', bundleId: 'com.jetbrains.intellij.ce' }],
  ['ide', { name: 'java', otherNames: ['jetbrains-idea'] }],
  ['ide', { name: 'Code.exe' }],
  ['other', { name: 'x', bundleId: 'com.jetbrainsx' }],
  ['system', { name: 'Nautilus' }],
  ['self', { name: 'chromium', pid: OWN }],
  ['other', { name: 'constructor' }],
  ['other', { name: '' }],
])('knows a %s by %j', (category, app) => {
  expect(categorize({ pid: 0, name: '', ...app }, [0, OWN])).toBe(category);
});

test('a rule of the user opens what is closed, but never this application', () => {
  const rules = ['  ', 'xterm', 'chromium'].map(match => ({ match, access: 'full' as const }));
  const verdict = (name: string, pid: number) => verdictFor({ name, pid }, { self: [OWN], rules });
  expect(verdict('XTerm', 1)).toEqual({
    access: 'full',
    category: 'terminal',
    warning: 'terminal',
  });
  expect(verdict('chromium', OWN)).toEqual({ access: 'blocked', category: 'self' });
  expect(verdict('keepassxc', 1).access).toBe('blocked');
});

test('tells the agent what it may not, and the user what they allow', () => {
  const app = { pid: 1, name: `Sa\r\nfari${'!'.repeat(300)}`, bundleId: 'com.apple.Safari' };
  const [first = '', second] = refusal(app, { access: 'view', category: 'browser' }, 'ru').split(
    '\n',
  );
  expect(first).toMatch(/^desktop-access-browser: Sa fari!{249}$/);
  expect(second).toMatch(/\(уровень доступа: только просмотр\)$/);
  expect(accessWarning('terminal', 'en')).toBe('Terminal access can run commands on the computer');
  expect(grantOf({ pid: 1, name: 'Safari', bundleId: 'com.apple.Safari' }, 'click')).toBe(
    'Safari (com.apple.Safari) · просмотр и нажатия',
  );
  expect(grantOf({ pid: 1, name: 'chrome', bundleId: 'C:\\x\\Chrome.exe' }, 'full')).toBe(
    'chrome · ввод',
  );
});

test('our window hides only what of it can be seen, a closed one all that it takes up', () => {
  const own = windowOf('chromium', { pid: OWN, width: 100, height: 100 });
  const editor = windowOf('editor', { x: 20, y: 30, width: 50, height: 200 });
  const vault = windowOf('keepassxc', { x: 40, y: 40, width: 10, height: 10 });
  const state = { windows: [editor, own, vault], frontmost: null, ordered: true };
  expect(screenMask(state, judgement)).toEqual([
    { x: 0, y: 0, width: 100, height: 30 },
    { x: 0, y: 30, width: 20, height: 70 },
    { x: 70, y: 30, width: 30, height: 70 },
    { x: 40, y: 40, width: 10, height: 10 },
  ]);
  expect(screenMask({ ...state, ordered: false }, judgement)).toHaveLength(2);
  const inFront: ScreenState = { ...state, windows: [own, editor] };
  expect(screenMask(inFront, judgement)).toEqual([{ x: 0, y: 0, width: 100, height: 100 }]);
  expect(screenMask(inFront, judgement, editor)).toHaveLength(3);
});

test('a menu of a closed application closes what lies under it', () => {
  const menu = windowOf('keepassxc', { width: 10, height: 10, aux: true });
  const state = { windows: [windowOf('editor', { width: 99, height: 99 }), menu], frontmost: null };
  expect(closedAt({ ...state, ordered: true }, 9, 9, judgement)).toBe(menu);
  expect(closedAt({ ...state, ordered: true }, 10, 9, judgement)).toBeUndefined();
});

test.each([
  ['alt+Tab', 'linux win32 darwin'],
  ['cmd+tab', 'linux win32 darwin'],
  ['ctrl+esc', 'linux win32 darwin'],
  ['win+d', 'linux win32'],
  ['cmd+q', 'linux win32 darwin'],
  ['cmd+s', 'linux win32'],
  ['ctrl+left', 'darwin'],
  ['ctrl++', ''],
  ['escape', ''],
])('%s would leave the application on: %s', (chord, systems) => {
  const found = (['linux', 'win32', 'darwin'] as const).filter(each => switchingChord(chord, each));
  expect(found.join(' ')).toBe(systems);
});

function windowOf(name: string, window: Partial<ScreenWindow>): ScreenWindow {
  const place = { x: 0, y: 0, width: 0, height: 0 };
  return { id: '1', pid: 1, name, title: name, foreground: false, ...place, ...window };
}
