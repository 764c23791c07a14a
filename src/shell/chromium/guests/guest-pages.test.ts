import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { GuestPage, GuestPageEvent, GuestRoute } from '../../guest-pages.ts';
import { startShell, type TestShell } from '../fixtures/shell.ts';
import { type Listeners, startListeners } from './fixtures/listeners.ts';

let running: TestShell;
let listeners: Listeners;

beforeAll(async () => {
  [running, listeners] = await Promise.all([
    startShell(true),
    startListeners('<title>Page</title><a href="/new" target="_blank">New</a>'),
  ]);
});

afterAll(async () => {
  await running[Symbol.asyncDispose]();
  await listeners[Symbol.asyncDispose]();
});

/** Tries every way to say something to a server; settles when each has come to an end. */
const TALKATIVE = (port: number, udpPort: number) => `<title>Talkative</title><script>
  const http = 'http://127.0.0.1:${port}/', ws = 'ws://127.0.0.1:${port}/';
  const ended = (target, ...types) =>
    new Promise(end => types.forEach(type => target.addEventListener(type, end)));
  const inWorker = () => {
    const worker = new Worker(URL.createObjectURL(new Blob([\`
      const socket = new WebSocket('\${ws}worker-socket');
      const end = new Promise(end => { socket.onopen = socket.onerror = end; });
      Promise.allSettled([fetch('\${http}worker'), end]).then(() => postMessage('done'));
    \`])));
    return ended(worker, 'message', 'error');
  };
  const inFrame = () => {
    const frame = document.createElement('iframe');
    frame.src = http + 'frame';
    document.body.append(frame);
    return ended(frame, 'load');
  };
  const toPeer = async () => {
    const peer = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${udpPort}' }] });
    peer.createDataChannel('');
    await peer.setLocalDescription();
    while (peer.iceGatheringState !== 'complete') await ended(peer, 'icegatheringstatechange');
  };
  const talk = async () => {
    navigator.sendBeacon(http + 'beacon', 'x');
    await Promise.allSettled([
      fetch(http + 'fetch'), inWorker(), inFrame(), toPeer(),
      ended(new WebSocket(ws + 'socket'), 'open', 'error'),
    ]);
    return 'done';
  };
</script><body>`;

interface Opened {
  readonly page: GuestPage;
  readonly events: GuestPageEvent[];
  readonly newWindows: string[];
  setRoute(route: GuestRoute): void;
}

async function open(name: string, route: GuestRoute = 'direct'): Promise<Opened> {
  let current = route;
  const partition = running.shell.guestPartition({
    name,
    stored: false,
    rules: { route: () => current },
    schemes: {
      own: async () =>
        new Response(TALKATIVE(listeners.port, listeners.udpPort), {
          headers: { 'Content-Type': 'text/html' },
        }),
    },
  });
  const newWindows: string[] = [];
  const page = await partition.openPage({
    width: 1280,
    height: 800,
    mayNavigate: url => /^(https?|own|about):/.test(url),
    onNewWindow: url => newWindows.push(url),
  });
  const events: GuestPageEvent[] = [];
  page.events.subscribe(event => events.push(event));
  onTestFinished(async () => {
    await page.close();
    await partition.close({ wipe: true });
  });
  return {
    page,
    events,
    newWindows,
    setRoute: changed => {
      current = changed;
    },
  };
}

async function evaluate({ devtools }: GuestPage, expression: string): Promise<unknown> {
  const question = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
  const { result } = await devtools.send('Runtime.evaluate', question);
  return (result as { value: unknown }).value;
}

const at = (path: string) => `http://127.0.0.1:${listeners.port}/${path}`;

test('what the rules refuse reaches no server, from no frame, worker, socket or call', async () => {
  const { page, setRoute } = await open('talkative', 'refused');
  await page.load('own://local/page.html');
  expect(page.state).toMatchObject({ url: 'own://local/page.html', title: 'Talkative' });
  listeners.heard.length = 0;
  expect(await evaluate(page, 'talk()')).toBe('done');
  expect(listeners.heard).toEqual([]);

  setRoute('direct');
  expect(await evaluate(page, 'talk()')).toBe('done');
  const allowed = ['/fetch', '/worker', '/worker-socket', '/frame', '/socket'];
  expect(listeners.heard).toEqual(expect.arrayContaining(allowed));
  expect(listeners.heard).not.toContain('packet');
});

test('a changed rule holds for connections that are open already', async () => {
  const { page, setRoute } = await open('changing');
  await page.load('own://local/page.html');
  await evaluate(page, `socket = new WebSocket(ws + 'long'); ended(socket, 'open')`);
  await evaluate(page, 'socket.send("allowed")');
  await expect.poll(() => listeners.heard).toContain('message');
  listeners.heard.length = 0;
  setRoute('refused');
  const closed = evaluate(page, `socket.send('forbidden'); ended(socket, 'close').then(() => 1)`);
  expect(await closed).toBe(1);
  expect(listeners.heard).toEqual([]);
});

test('a failed load tells its true cause', async () => {
  const { page, events } = await open('failing');
  const failures: [url: string, errno: number][] = [
    ['http://127.0.0.1:81/', -102],
    ['https://127.0.0.1:81/', -102],
    ['http://nowhere.invalid/', -105],
    [at('silent'), -324],
    ['file:///etc/hostname', -20],
  ];
  for (const [url, errno] of failures) {
    await expect(page.load(url), url).rejects.toMatchObject({ name: 'PageLoadError', errno });
  }
  const url = 'http://127.0.0.1:82/';
  await evaluate(page, `location = '${url}'`);
  await expect.poll(() => events).toContainEqual({ type: 'load-failed', code: -102, url });
});

test('a page that wants a new window gets none, and we hear of it', async () => {
  const { page, newWindows } = await open('opening');
  await page.load(at(''));
  const click = async (modifiers: number) => {
    for (const type of ['mousePressed', 'mouseReleased']) {
      const press = { type, x: 15, y: 15, button: 'left', clickCount: 1, modifiers };
      await page.devtools.send('Input.dispatchMouseEvent', press);
    }
  };
  listeners.heard.length = 0;
  await click(0);
  await expect.poll(() => newWindows).toEqual([at('new')]);
  // With Control it would be a new tab.
  await click(2);
  await expect.poll(() => newWindows).toEqual([at('new'), at('new')]);
  expect(listeners.heard).not.toContain('/new');
});

test('a dialog that nobody sees is dismissed and noted, and the page goes on', async () => {
  const { page } = await open('asking');
  const notes: unknown[] = [];
  page.devtools.on((method, params) => method === 'Log.entryAdded' && notes.push(params));
  expect(await evaluate(page, 'confirm("Really?")')).toBe(false);
  expect(JSON.stringify(notes)).toContain('Really?');
});

test('pages see an ordinary browser, and only the cookies of their partition', async () => {
  const { page } = await open('one');
  await page.load(at(''));
  const traits = '[navigator.webdriver, /Headless/.test(navigator.userAgent), document.cookie]';
  expect(await evaluate(page, traits)).toEqual([false, false, 'seen=yes']);
  const { page: other } = await open('other');
  await other.load(at(''));
  expect(await evaluate(other, 'cookie.textContent')).toBe('');
});

test('a stored partition keeps its cookies between runs, and its browser calls nobody by itself', async () => {
  const folder = temporaryFolder();
  const asked = new Set<string>();
  const visit = async () => {
    await using run = await startShell(true, folder);
    const partition = run.shell.guestPartition({
      name: 'kept',
      stored: true,
      rules: {
        route: ({ host }) => {
          asked.add(host);
          return 'direct';
        },
      },
      schemes: {},
    });
    const page = await partition.openPage({
      width: 800,
      height: 600,
      mayNavigate: () => true,
      onNewWindow: () => {},
    });
    await page.load(at(''));
    return await evaluate(page, 'cookie.textContent');
  };
  expect(await visit()).toBe('');
  expect(await visit()).toBe('seen=yes');
  expect([...asked]).toEqual([`127.0.0.1:${listeners.port}`]);
});
