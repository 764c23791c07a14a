import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { WindowEvent } from '../shell.ts';
import type { ChromiumWindow } from './chromium-window.ts';
import { answerOwnFile } from './fixtures/own-files.ts';
import { evaluate, PAGE, startShell, type TestShell, WINDOW } from './fixtures/shell.ts';

const FRAME = PAGE.replace('index', 'frame');

let running: TestShell;
let window: ChromiumWindow;
let mayClose = true;
const events: WindowEvent[] = [];
const navigations: unknown[] = [];
const newWindows: string[] = [];
const greetings: unknown[] = [];
const ownRequests: Request[] = [];

beforeAll(async () => {
  running = await startShell(true);
  const { shell } = running;
  shell.handleScheme('own', async request => {
    ownRequests.push(request);
    return answerOwnFile(request);
  });
  shell.channels.on('greet', ({ window: { id }, mainFrame, url }, words) => {
    greetings.push({ id, mainFrame, url, words });
  });
  shell.channels.handle('echo', (_, payload) => payload);
  window = await shell.openWindow({
    ...WINDOW,
    mayNavigate: (url, mainFrame) => {
      navigations.push({ url, mainFrame });
      return url.startsWith('file:') || !mainFrame;
    },
    onNewWindow: url => newWindows.push(url),
    mayClose: () => mayClose,
  });
  window.events.subscribe(event => events.push(event));
  window.send('news', 'sent before there was a page');
  await window.load(`${PAGE}?query#fragment`);
});

afterAll(() => running[Symbol.asyncDispose]());

const inPage = (expression: string) => evaluate(window, expression);

test('the bridge runs before the page, and hears what was sent before it', async () => {
  expect(await inPage('[bridgeBeforePage, api.words, api.early()]')).toEqual([
    'object',
    ['one', 'two'],
    ['sent before there was a page'],
  ]);
});

test('the page hears us until it stops listening', async () => {
  window.send('news', 'first');
  await inPage('api.ask("echo").then(stopNews)');
  window.send('news', 'second');
  // A quick page also hears what was sent before it came.
  expect(await inPage('api.ask("echo").then(() => news.at(-1))')).toBe('first');
});

test.each(['ask', 'relay'])('values keep their kind on the way to us and back: %s', async way => {
  let received: unknown;
  running.shell.channels.handle(way, (_, payload) => {
    received = payload;
    return payload;
  });
  const values = `[undefined, null, NaN, -Infinity, -0, new Date(5), new Uint8Array([1, 2]),
    { absent: undefined, $: 'NaN' }]`;
  const [sent, back] = (await inPage(
    `api.${way}('${way}', ${values}).then(back => [kindOf(${values}), kindOf(back)])`,
  )) as string[];
  expect(back).toBe(sent);
  expect(received).toStrictEqual([
    undefined,
    null,
    Number.NaN,
    Number.NEGATIVE_INFINITY,
    -0,
    new Date(5),
    new Uint8Array([1, 2]),
    { absent: undefined, $: 'NaN' },
  ]);
});

test('large byte arrays arrive whole, and in their order among other messages', async () => {
  const order: unknown[] = [];
  running.shell.channels.on('order', (_, payload) => order.push(payload));
  const unharmed = await inPage(`(async () => {
    const bytes = new Uint8Array(2_000_000).map((_, at) => at % 251);
    api.send('order', bytes);
    api.send('order', 'after the bytes');
    const back = await api.ask('echo', bytes);
    return back.length === bytes.length && back.every((byte, at) => byte === bytes[at]);
  })()`);
  expect(unharmed).toBe(true);
  expect(order).toEqual([expect.any(Uint8Array), 'after the bytes']);
});

test('a text of megabytes arrives whole, with the bytes beside it', async () => {
  const unharmed = await inPage(`(async () => {
    const text = 'Ёж 🦔 \\ud800\\n'.repeat(200_000);
    const back = await api.relay('echo', { text, bytes: new Uint8Array([1, 2]) });
    return [back.text === text, ...back.bytes];
  })()`);
  expect(unharmed).toEqual([true, 1, 2]);
});

test('functions cross to the bridge and back, and failures keep their message', async () => {
  running.shell.channels.handle('refuse', () => {
    throw new TypeError('not today');
  });
  expect(await inPage('api.call((a, b) => a + b, 1, 2)')).toBe(3);
  expect(await inPage('api.call(async () => () => 4).then(give => give())')).toBe(4);
  await expect(inPage('api.call(() => { throw new Error("not here"); })')).rejects.toThrow(
    'not here',
  );
  expect(await inPage('api.ask("refuse").catch(String)')).toBe('Error: not today');
  expect(await inPage('api.ask("echo", () => {}).catch(String)')).toContain('cannot be sent');
});

test('we know the frame that speaks', async () => {
  await inPage('api.send("greet", "from the page")');
  await expect.poll(() => greetings).toHaveLength(2);
  expect(greetings).toEqual([
    { id: window.id, mainFrame: false, url: FRAME, words: 'from a frame' },
    { id: window.id, mainFrame: true, url: `${PAGE}?query#fragment`, words: 'from the page' },
  ]);
});

test('a web page in a frame has no bridge, and its own frames are guarded too', async () => {
  const page = `<script>top.postMessage([typeof api, typeof pageHost], "*")</script>
    <iframe src="https://outside.invalid/frame"></iframe>`;
  const server = createServer((_, response) => response.end(page)).listen(0, 'localhost');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const found = await inPage(`new Promise(resolve => {
    addEventListener('message', ({ data }) => resolve(data), { once: true });
    document.body.append(Object.assign(document.createElement('iframe'), {
      src: 'http://localhost:${port}/',
    }));
  })`);
  expect(found).toEqual(['undefined', 'undefined']);
  const inner = { url: 'https://outside.invalid/frame', mainFrame: false };
  await expect.poll(() => navigations).toContainEqual(inner);
  server.close();
});

test.each([
  ['a link', 'document.querySelector("#outside").click()', 'https://outside.invalid/page'],
  [
    'a script',
    'void (location = "https://outside.invalid/script")',
    'https://outside.invalid/script',
  ],
])('%s cannot take the window elsewhere', async (_, leave, url) => {
  await inPage(leave);
  await expect.poll(() => navigations).toContainEqual({ url, mainFrame: true });
  expect(await inPage('api.ask("echo", location.pathname)')).toBe('/index.html');
});

test.each(['about:blank', 'mailto:someone@example.com'])(
  '%s does not replace the page',
  async url => {
    await inPage(`void (location = ${JSON.stringify(url)})`);
    expect(await inPage('new Promise(done => setTimeout(done, 100, location.pathname))')).toBe(
      '/index.html',
    );
  },
);

test('new windows are only reported', async () => {
  await inPage('document.querySelector("#new-window").click()');
  expect(await inPage('open("frame.html")')).toBeNull();
  // This one opens before anything in the page can prevent it.
  await window.devtools.send('Runtime.evaluate', {
    expression: `document.body.append(Object.assign(document.createElement('form'), {
      target: '_blank', action: 'https://outside.invalid/form',
    })); document.forms[0].submit()`,
    userGesture: true,
  });
  const wanted = ['https://outside.invalid/new', FRAME, 'https://outside.invalid/form?'];
  await expect.poll(() => newWindows).toEqual(wanted);
  expect(await inPage('api.ask("echo", "still at work")')).toBe('still at work');
  const pages = async () => {
    const answer = await window.devtools.sendRaw('Target.getTargets');
    const { targetInfos } = answer as { targetInfos: readonly { type: string }[] };
    return targetInfos.filter(({ type }) => type === 'page');
  };
  await expect.poll(pages).toHaveLength(1);
});

test('the page may use what the application allows, its frames may not', async () => {
  const state = (name: string) =>
    inPage(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`);
  expect(await Promise.all(['microphone', 'geolocation', 'notifications'].map(state))).toEqual([
    'granted',
    'denied',
    'denied',
  ]);
  const allowed = '[window, frames[0]].map(({ document }) => document.featurePolicy.allowsFeature';
  expect(await inPage(`${allowed}('microphone'))`)).toEqual([true, false]);
});

test('the chosen theme reaches windows that are open and those to come', async () => {
  const { shell } = running;
  const isDark = 'matchMedia("(prefers-color-scheme: dark)").matches';
  shell.setTheme('dark');
  const later = await shell.openWindow(WINDOW);
  await later.load(PAGE);
  expect([await inPage(isDark), await evaluate(later, isDark), await shell.isDark()]).toEqual([
    true,
    true,
    true,
  ]);
  shell.setTheme('light');
  expect(await evaluate(later, isDark)).toBe(false);
  later.destroy();
});

test('the application answers its own scheme, in parts where media asks for them', async () => {
  expect(await inPage('document.querySelector("#picture").naturalWidth')).toBe(33);
  const duration = `new Promise((resolve, reject) => {
    const sound = new Audio('own://local/a b.wav');
    sound.onloadedmetadata = () => resolve(sound.duration);
    sound.onerror = () => reject(new Error(sound.error.message));
  })`;
  expect(await inPage(duration)).toBe(1);
  const last = ownRequests.at(-1);
  expect([last?.url, last?.headers.get('Range')]).toEqual(['own://local/a%20b.wav', 'bytes=0-']);
});

test('a picked file is found on disk, one made by the page is not', async () => {
  const file = join(running.dataFolder, 'picked file.txt');
  await writeFile(file, 'text');
  const { result } = await window.devtools.send('Runtime.evaluate', {
    expression: 'document.querySelector("#file")',
  });
  const { objectId } = result;
  await window.devtools.sendRaw('DOM.setFileInputFiles', { objectId, files: [file] });
  expect(await inPage('api.pathOf(document.querySelector("#file").files[0])')).toBe(file);
  expect(await inPage('api.pathOf(new File(["text"], "picked file.txt"))')).toBe('');
});

test.each([
  ['a missing file', PAGE.replace('index', 'missing'), -6],
  ['a silent server', 'http://localhost:9999/', -102],
])('%s fails the load, with its number', async (_, url, code) => {
  const other = await running.shell.openWindow(WINDOW);
  const failures: WindowEvent[] = [];
  other.events.subscribe(event => failures.push(event));
  await expect(other.load(url)).rejects.toThrow('net::ERR_');
  expect(failures).toContainEqual(expect.objectContaining({ type: 'load-failed', code }));
  expect(failures).not.toContainEqual({ type: 'loaded' });
  other.destroy();
});

test('a page of a development server has the bridge, and the headers that we want', async () => {
  const server = createServer((_, response) => {
    response.setHeader('Content-Type', 'text/html').end('<script>globalThis.inline = 1</script>');
  }).listen(0, 'localhost');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const other = await running.shell.openWindow(WINDOW);
  await other.load(`http://localhost:${port}/development`);
  const sizeBack = 'api.ask("echo", new Uint8Array(200_000)).then(({ length }) => length)';
  expect(await evaluate(other, 'typeof inline')).toBe('undefined');
  expect(await evaluate(other, sizeBack)).toBe(200_000);
  other.destroy();
  server.close();
});

test('errors of the page, of the bridge and the end of the page are told apart', async () => {
  const other = await running.shell.openWindow({
    ...WINDOW,
    bridge: { script: 'throw new Error("bad bridge")', arguments: [] },
  });
  const told: WindowEvent[] = [];
  other.events.subscribe(event => told.push(event));
  await other.load(PAGE);
  await evaluate(other, 'console.error("from the page", 1)');
  other.devtools.sendRaw('Page.crash').catch(() => {});
  await expect.poll(() => told).toContainEqual(expect.objectContaining({ type: 'page-gone' }));
  expect(told).toContainEqual({
    type: 'bridge-failed',
    message: expect.stringContaining('bad bridge'),
  });
  expect(told).toContainEqual({ type: 'console-error', text: 'from the page 1' });
  other.destroy();
});

test('a window counts as closed once all that its page said last is heard', async () => {
  const { shell } = running;
  const words: unknown[] = [];
  shell.channels.on('last-words', (_, word) => words.push(word));
  const leaving = await shell.openWindow({
    ...WINDOW,
    mayClose() {
      // Held up for a moment, we read its last words and its end in one go.
      queueMicrotask(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500));
      return true;
    },
  });
  await leaving.load(PAGE);
  await evaluate(
    leaving,
    `void addEventListener('pagehide', () => api.send('last-words', 'save'))`,
  );
  const heard = new Promise(resolve => {
    leaving.events.subscribe(({ type }) => type === 'closed' && resolve(words));
  });
  leaving.close();
  expect(await heard).toEqual(['save']);
});

test('the application decides on closing; after the last window there can be another', async () => {
  mayClose = false;
  await window.devtools.sendRaw('Page.close');
  await inPage('void close()');
  expect(await inPage('api.ask("echo", "still there")')).toBe('still there');
  mayClose = true;
  void window.devtools.sendRaw('Page.close').catch(() => {});
  await expect.poll(() => running.shell.windows).toEqual([]);
  expect(events.at(-1)).toEqual({ type: 'closed', lost: false });

  window = await running.shell.openWindow(WINDOW);
  await window.load(PAGE);
  expect(await inPage('api.ask("echo", "again")')).toBe('again');
});

test('a browser that is left on the data folder makes way for the next one', async () => {
  const { shell } = await startShell(true, running.dataFolder);
  const next = await shell.openWindow(WINDOW);
  await next.load(PAGE);
  await expect.poll(() => window.closed).toBe(true);
  expect(await evaluate(next, 'document.title')).toBe('Fixture');
  await shell.stop();
});
