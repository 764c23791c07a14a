import { createSocket } from 'node:dgram';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { browsingAgents } from '../../../../test/support/agent/browsing-agents.ts';
import { REMOTE_BROWSER_IMAGE_MAX } from '../../../domain/browser/remote-browser.ts';
import { remoteBrowserViewSchema } from '../../../domain/browser/remote-browser-schema.ts';

let agents: Awaited<ReturnType<typeof browsingAgents>>;

beforeAll(async () => {
  agents = await browsingAgents();
});

afterAll(() => agents[Symbol.asyncDispose]());

/** A server that notes what it is asked for. */
async function site(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    response.setHeader('Content-Type', 'text/html');
    answer(request, response);
  });
  server.on('upgrade', ({ url }, socket) => {
    asked.push(`socket ${url}`);
    socket.destroy();
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return { url: `http://127.0.0.1:${port}/`, port, asked, server };
}

const evaluate = (chatId: string, source: string) =>
  agents.use(chatId, 'browser_evaluate', { function: source });

const FORM = `<title>Order</title><form onsubmit="event.preventDefault(); document.title = data()">
<label>Email <input name="email" required autofocus></label>
<label><input type="checkbox" checked>News</label>
<label>City <select name="city"><option>Omsk<option>Tomsk<option disabled>Perm</select></label>
<button>Send</button></form>
<script>const data = () => [...new FormData(document.forms[0]).values()].join(' ')</script>`;

test('an agent reads a page of its own, fills its form and sends it', async () => {
  const file = agents.page('order.html', FORM);
  const outline = await agents.use('form', 'preview_open', { path: file });
  expect(outline).toMatch(/- textbox "Email" \(focused, required\) \[ref=e\d+\]/);
  expect(outline).toMatch(/- checkbox "News" \(checked\)/);
  await agents.useNamed('form', 'browser_type', 'textbox "Email"', { text: 'old' });
  await agents.useNamed('form', 'browser_type', 'textbox "Email"', { text: 'a' });
  for (const key of ['.', '-', "'", '$', 'я', 'Space', 'Shift+B']) {
    await agents.use('form', 'browser_press_key', { key });
  }
  expect(await agents.useNamed('form', 'browser_click', 'option "Perm"')).toBe(
    'The option is disabled',
  );
  await agents.useNamed('form', 'browser_click', 'option "Tomsk"');
  await agents.useNamed('form', 'browser_click', 'button "Send"');
  expect(await evaluate('form', '() => document.title')).toBe('"a.-\'$я B Tomsk"');
  await expect.poll(() => agents.browser.state('form')?.title).toContain('Tomsk');
  expect(agents.task('form').asked).toEqual([]);
  expect(agents.shown).toHaveLength(1);
});

test('on a foreign page the user is asked first, and no code runs', async () => {
  const shop = await site((_, response) => response.end('<title>Shop</title><button>Buy</button>'));
  const task = agents.task('foreign');
  await agents.use('foreign', 'browser_navigate', { url: shop.url });
  task.allows = false;
  expect(await agents.useNamed('foreign', 'browser_click', 'button "Buy"')).toBe(
    'Browser action was not approved',
  );
  expect(task.asked[0]).toContain(`"url":"${shop.url}"`);
  expect(await evaluate('foreign', '() => 1')).toContain('works only on local previews');

  task.servers = [`http://localhost:${shop.port}`];
  expect(await evaluate('foreign', '() => 1 // one')).toBe('1');
  expect(await agents.useNamed('foreign', 'browser_click', 'button "Buy"')).toContain('"Shop"');
  expect(task.asked).toHaveLength(1);
});

test('a server that has not started yet gets a second chance, and then its failure is told', async () => {
  const late = await site((_, response) => response.end('<title>Late</title>'));
  let refused = 0;
  const refuse = (socket: { resetAndDestroy(): void }) => {
    refused += 1;
    if (refused === 1) socket.resetAndDestroy();
  };
  late.server.prependListener('connection', refuse);
  expect(await agents.use('late', 'browser_navigate', { url: late.url })).toContain('"Late"');
  expect(refused).toBeGreaterThan(1);

  await new Promise(resolve => {
    late.server.closeAllConnections();
    late.server.close(resolve);
  });
  expect(await agents.use('late', 'browser_navigate', { url: late.url })).toBe(
    'The page did not load: ERR_CONNECTION_REFUSED (-102), nothing listens on that port (the server is not running or not ready yet). Try again; if it keeps failing, read the server’s log (host_server_logs) or restart it with host_server_start.',
  );
});

test('an agent goes back to the page before, whose address it is told', async () => {
  const pages = await site(({ url }, response) => {
    response.end(
      url === '/two' ? '<title>Two</title><iframe src="/in"></iframe>' : '<title>One</title>',
    );
  });
  const back = () => agents.use('back', 'browser_navigate_back');
  await agents.use('back', 'browser_navigate', { url: `${pages.url}one` });
  expect(await back()).toBe('Nothing to go back to');
  await agents.use('back', 'browser_navigate', { url: `${pages.url}two` });
  await expect.poll(() => agents.browser.state('back')?.canGoBack).toBe(true);
  expect(await back()).toMatch(`Page: "One" ${pages.url}one`);
});

test('the network of an isolated task is its proxy, which knows the task, and tells of refusals', async () => {
  const asked: string[] = [];
  const proxy = await site(({ url, headers }, response) => {
    asked.push(`${url} ${Buffer.from(headers['proxy-authorization']?.slice(6) ?? '', 'base64')}`);
    response.end('<title>By proxy</title>');
  });
  proxy.server.on('connect', (_, socket) => socket.end('HTTP/1.1 403 Forbidden\r\n\r\n'));
  const task = agents.task('isolated');
  task.settings = { ...task.settings, isolation: 'process' };
  task.proxy = { port: proxy.port, token: 'token' };
  const visit = (url: string) => agents.use('isolated', 'browser_navigate', { url });
  expect(await visit('http://shop.example/')).toContain('"By proxy"');
  expect(asked).toContain('http://shop.example/ tarn:token');
  expect(await visit('https://shop.example/')).toContain('network rules refuse this address');
});

test('a sign-in outlives the user’s closing of the page, and neither the chat nor its walls', async () => {
  const account = await site((request, response) => {
    response.setHeader('Set-Cookie', 'user=me; Max-Age=1000');
    response.end(`<title>${request.headers.cookie ?? 'stranger'}</title>`);
  });
  const visit = async (chatId: string) => {
    const outline = await agents.use(chatId, 'browser_navigate', { url: account.url });
    return /^Page: "(.*?)"/.exec(outline)?.[1];
  };
  expect(await visit('one')).toBe('stranger');
  expect(await visit('two')).toBe('stranger');
  await agents.browser.go('one', { kind: 'close' });
  expect(agents.browser.state('one')).toBeNull();
  expect(await visit('one')).toBe('user=me');
  await agents.browser.closePage('one');
  expect(await visit('one')).toBe('stranger');
});

test('without a network nothing leaves a page, nor its frames and workers, from that moment on', async () => {
  const packets: string[] = [];
  const udp = createSocket('udp4', message => packets.push(message.toString('latin1')));
  await new Promise<void>(resolve => udp.bind(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    udp.close();
  });
  const world = await site((_, response) => response.end());
  const home = await site(({ url }, response) => {
    if (url === '/worker.js') response.setHeader('Content-Type', 'text/javascript');
    response.end(url === '/worker.js' ? WORKER : PAGE);
  });
  const REACH = `const reach = async () => {
    const to = '${world.url.replace('127.0.0.1', 'localhost')}';
    const failed = thing => new Promise(done => { thing.onerror = done; });
    try { await failed(new WebSocket(to.replace('http', 'ws') + 'socket')) } catch {}
    await fetch(to + 'fetch', { mode: 'no-cors' }).catch(() => {});
    if (typeof RTCPeerConnection === 'undefined') return;
    await failed(Object.assign(new Image(), { src: to + 'image' }));
    const peer = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${udp.address().port}' }] });
    peer.createDataChannel('x');
    await peer.setLocalDescription(await peer.createOffer());
    await new Promise(resolve => setTimeout(resolve, 500));
  };`;
  const WORKER = `${REACH}onmessage = async () => { await reach(); postMessage(0); }`;
  const PAGE = `<title>Home</title><script>${REACH}
    const worker = new Worker('/worker.js');
    const answered = thing => new Promise(done => thing.addEventListener('message', done, { once: true }));
    const reachAll = async () => {
      const others = top === self ? [answered(worker), answered(window)] : [answered(worker)];
      worker.postMessage(0);
      if (top === self) frames[0].postMessage(0);
      await Promise.all([reach(), ...others]);
    };
    if (top === self) document.write('<iframe src="/frame"></iframe>');
    else addEventListener('message', async () => { await reachAll(); parent.postMessage(0); });
  </script>`;
  const task = agents.task('alone');
  task.servers = [home.url];
  await agents.use('alone', 'browser_navigate', { url: home.url });
  await evaluate('alone', '() => reachAll()');
  expect(world.asked).toEqual(expect.arrayContaining(['/image', 'socket /socket']));

  task.settings = { ...task.settings, network: { ...task.settings.network, mode: 'off' } };
  world.asked.length = 0;
  await evaluate('alone', '() => reachAll()');
  expect(await agents.use('alone', 'browser_navigate', { url: world.url })).toBe(
    'Network is disabled for this task',
  );
  await agents.browser.go('alone', { kind: 'navigate', url: world.url });
  await expect.poll(() => agents.browser.state('alone')?.loading).toBe(false);
  expect(world.asked).toEqual([]);
  expect(packets).toEqual([]);
});

test('a box that nobody sees is declined, and the agent can read that it was', async () => {
  const file = agents.page('sure.html', `<button onclick="this.textContent = confirm('Sure?')">Go`);
  await agents.use('boxes', 'preview_open', { path: file });
  expect(await agents.useNamed('boxes', 'browser_click', 'button "Go"')).toContain('"false"');
  expect(await agents.use('boxes', 'browser_console_messages')).toContain('Sure?');
});

test('four pages are kept, and the one that has rested longest goes first', async () => {
  const file = agents.page('small.html', 'Small');
  const chats = ['first', 'second', 'third', 'fourth', 'fifth'];
  for (const chat of chats) {
    await agents.use(chat, 'preview_open', { path: file });
    if (chat === 'fourth') await agents.use('first', 'browser_snapshot');
  }
  const open = chats.filter(chat => agents.browser.state(chat));
  expect(open).toEqual(['first', 'third', 'fourth', 'fifth']);
  expect(agents.events).toContainEqual({ type: 'closed', chatId: 'second' });
});

test('another window sees a picture of the page, and clicks only on what it sees', async () => {
  const { framed } = agents.browser;
  const tell = 'onclick = event => { document.title = [event.clientX, event.clientY]; }';
  const file = agents.page('wide.html', `<script>${tell}</script>`);
  await agents.use('framed', 'preview_open', { path: file });
  agents.browser.pages.of('framed')?.guest.resize(2560, 1440);
  await expect.poll(() => evaluate('framed', '() => innerWidth')).toBe('2560');
  const view = await framed.view('framed');
  expect(remoteBrowserViewSchema.parse(view)).toMatchObject({
    status: 'ready',
    viewport: { width: 1280, height: 720 },
  });
  const picture = Buffer.from(view.image?.data ?? '', 'base64');
  expect(picture.length).toBeLessThanOrEqual(REMOTE_BROWSER_IMAGE_MAX);

  const { scope, instanceId, revision } = view;
  const fence = { scope, instanceId, expectedRevision: revision };
  const click = { ...fence, kind: 'click', x: 100, y: 50 } as const;
  expect(await framed.act('framed', click)).toMatchObject({ revision: revision + 1 });
  expect(await evaluate('framed', '() => document.title')).toBe('"200,100"');
  await expect(framed.act('framed', click)).rejects.toThrow('remote-browser-stale-view');
});
