import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '../../../../stand-ins/router/loopback-server.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { Store } from '../store/store.ts';
import { type ReportOptions, startDesktopReports } from './desktop-reports.ts';

const MESSAGE = `secret words
    at secretOfIvan (/home/ivan/salaries.js:1:2)`;
const STACK = `TypeError: ${MESSAGE}
    at async Chat.send (http://tarn-verdal.localhost/assets/main.js:1:20)
    at ${homedir()}/notes/secret words.js:3:4
    at file:///%:7:8
    at file:///opt/tarn%20verdal/src/main/main.ts:5:6`;
const REPORT = { kind: 'error', name: 'TypeError', message: MESSAGE, stack: STACK };

/** An endpoint of error reports on this computer, and an application that knows it. */
async function reporting(changes: Partial<ReportOptions> = {}, stored: object = {}) {
  const server = await listenOnLoopback({});
  onTestFinished(() => server[Symbol.asyncDispose]());
  const received: string[] = [];
  server.answerWith(async (request, response) => {
    received.push(`${request.url}\n${await text(request)}`);
    response.end();
  });
  const profileDir = temporaryFolder();
  const store = new Store(profileDir);
  store.setSetting('settings', stored);
  store.close();
  const reports = startDesktopReports({
    profileDir,
    enabled: () => true,
    packaged: true,
    version: '1.2.3',
    applicationFolder: '/opt/tarn verdal',
    env: {},
    dsn: server.url.replace('//', '//public@').concat('/42'),
    ...changes,
  });
  return { reports, received };
}

test('a report names the kind of error and places in our code, and nothing in words', async () => {
  const { reports, received } = await reporting();
  reports.renderer(REPORT);
  await expect.poll(() => received).toHaveLength(1);
  const [address, , , event = ''] = received[0]?.split('\n') ?? [];
  expect(address).toBe('/api/42/envelope/');
  expect(JSON.parse(event)).toMatchObject({
    release: 'tarn-verdal@1.2.3',
    environment: 'production',
    tags: { 'event.process': 'renderer', 'renderer.kind': 'error' },
    exception: {
      values: [
        {
          type: 'TypeError',
          stacktrace: {
            frames: [
              { filename: 'app:///src/main/main.ts', lineno: 5, colno: 6 },
              { filename: 'elsewhere', lineno: 7 },
              { filename: 'elsewhere', lineno: 3 },
              { filename: 'app:///page/assets/main.js', function: 'Chat.send' },
            ],
          },
        },
      ],
    },
  });
  expect(received[0]).not.toMatch(/secret|words|notes|ivan/i);
  expect(received[0]).not.toContain(homedir());
});

test.each([
  ['the user has turned them off', {}, { errorReports: false }],
  ['the user turns them off now', { enabled: () => false }, {}],
  ['this is a development build', { packaged: false }, {}],
  ['the build has no endpoint', { dsn: '' }, {}],
])('no report leaves when %s', async (_, changes, stored) => {
  const { reports, received } = await reporting(changes, stored);
  reports.renderer(REPORT);
  await reports.main(new Error('a'));
  expect(received).toEqual([]);
});

test('an error of this process is reported too, also one that is none', async () => {
  const { reports, received } = await reporting();
  await reports.main(new RangeError('my words'));
  await reports.main({ name: 'my words' });
  expect(received).toHaveLength(2);
  expect(received[0]).toContain('RangeError');
  expect(received.join()).not.toContain('my words');
});
