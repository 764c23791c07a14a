import { expect, onTestFinished, test } from 'vitest';
import { forgetSecret, rememberSecret } from '../log/secrets.ts';
import { listedUrl, PageJournal } from './page-journal.ts';

test.each([
  ['https://x.example/a?q=cats&page=2#top', 'https://x.example/a?q=…&page=…'],
  ['blob:https://x.example/1', 'blob:…'],
  ['nonsense', '(invalid URL)'],
])('%s is listed as %s', (url, listed) => {
  expect(listedUrl(url)).toBe(listed);
});

test('a long line that is cut inside a secret keeps none of it', () => {
  const secret = 'a-secret-of-ours';
  rememberSecret(secret);
  onTestFinished(() => forgetSecret(secret));
  const journal = new PageJournal();
  journal.note('log', `${'x'.repeat(1990)}${secret}`);
  expect(journal.consoleText()).toBe(`[log] ${'x'.repeat(1990)}***…`);
});

test('a journal begins with the request for the document, and keeps the newest entries', () => {
  const journal = new PageJournal();
  const ask = (requestId: string, type: string) =>
    journal.add('Network.requestWillBeSent', {
      requestId,
      type,
      request: { url: `https://x.example/${requestId}`, method: 'GET' },
    });
  ask('old', 'Document');
  ask('picture', 'Image');
  ask('new', 'Document');
  journal.note('log', 'before');
  journal.add('Page.frameNavigated', { frame: { parentId: 'top' } });
  expect(journal.consoleText()).toBe('[log] before');
  journal.add('Page.frameNavigated', { frame: {} });
  journal.add('Network.responseReceived', { requestId: 'new', response: { status: 404 } });
  expect(journal.networkText(true)).toBe('GET https://x.example/new → 404 (Document)');
  expect(journal.consoleText()).toBe('The console is empty.');

  for (let at = 0; at <= 200; at += 1) journal.note('log', `line ${at}`);
  const lines = journal.consoleText().split('\n');
  expect([lines.length, lines[0]]).toEqual([200, '[log] line 1']);
  expect(journal.consoleText(true)).toBe('No errors or warnings in the console.');

  // Back on a page that the browser had kept.
  journal.add('Page.frameNavigated', { frame: {}, type: 'BackForwardCacheRestore' });
  expect(journal.networkText()).toBe('No requests.');
});
