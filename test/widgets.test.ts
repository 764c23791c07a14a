import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';

const TELLS_OF_POINTER = `<script>onmousemove = () => parent.postMessage('pointed', '*')</script>`;

test('a widget gets the height it reports within bounds, and the theme of the window', async () => {
  const app = await showing({
    Tall: '<div style="height: 5000px"></div>',
    Flat: '<div></div>',
    Themed: `<style>
      div { height: 99.2px } @media (prefers-color-scheme: dark) { div { height: 200px } }
    </style><div></div>`,
  });
  const heights = () =>
    app.evaluate('[...document.querySelectorAll("iframe")].map(frame => frame.clientHeight)');
  await app.choose({ theme: 'light' });
  await expect.poll(heights).toEqual([1600, 24, 100]);
  await app.choose({ theme: 'dark' });
  await expect.poll(heights).toEqual([1600, 24, 200]);
});

test('a widget reaches neither the network, nor the application, nor its window', async () => {
  const { address, udpAddress, reached } = await listeningComputer();
  const call = `const call = new RTCPeerConnection({ iceServers: [
      { urls: 'stun:${udpAddress}' },
      { urls: 'turn:${address}?transport=tcp', username: 'a', credential: 'b' },
    ] });
    call.createDataChannel('out');
    call.setLocalDescription();`;
  const app = await showing({
    Leaving: `<script>location = 'http://${address}/'</script>`,
    Nested: `<iframe src="http://${address}/"></iframe><iframe srcdoc="<script>${call}</script>"></iframe>`,
    Prying: `<link rel="preconnect" href="http://${address}"><img src="http://${address}/">
      <script>${call}</script>
      <script type="module">
        const tries = {
          network: () => fetch('http://${address}/', { mode: 'no-cors' }),
          application: () => fetch(location.ancestorOrigins[0] + '/index.html', { mode: 'no-cors' }),
          file: () => fetch('file:///etc/passwd', { mode: 'no-cors' }),
          bridge: () => tarn.ports,
          parentsBridge: () => parent.tarn.ports,
          storage: () => localStorage.length,
          navigation: () => { top.location = 'http://${address}/' },
          popup: () => open('http://${address}/').closed,
        };
        const failed = [];
        for (const [name, attempt] of Object.entries(tries)) {
          try { await attempt() } catch { failed.push(name) }
        }
        // A call that is let through has knocked within a moment; one that isn't tells nothing.
        setTimeout(() => parent.postMessage({ failed }, '*'), 1000);
      </script>`,
  });
  await expect
    .poll(() => app.evaluate('heard.find(message => message.failed)?.failed.join(" ")'))
    .toBe('network application file bridge parentsBridge storage navigation popup');
  expect(reached).toEqual([]);
  await app.see('Shown');
});

test('a widget adds to the draft when it is pressed, and never while the user writes', async () => {
  const app = await showing({
    Asking: `<button style="display: block; width: 100%; height: 60px" onclick="sendPrompt('x'.repeat(3000))"></button>`,
    Pushy: `<input id="field"><script>
      setInterval(() => {
        focus();
        field.focus();
        parent.postMessage({ type: 'tarn-widget-prompt', text: 'unasked' }, '*');
      }, 50)
    </script>`,
  });
  const draft = () => app.evaluate('document.querySelector("textarea").value');
  const pushes = async () =>
    Number(await app.evaluate('heard.filter(({ text }) => text === "unasked").length'));
  await app.click('Message the agent');
  await app.type('Mine  ');
  await expect.poll(pushes).toBeGreaterThan((await pushes()) + 2);
  expect([await draft(), await app.focused()]).toEqual([
    'Mine  ',
    expect.not.stringMatching('Pushy'),
  ]);
  await clickInto(app, 'iframe[title="Asking"][style="height: 60px;"]');
  await expect.poll(draft).toBe(`Mine\n${'x'.repeat(2000)}`);
});

test("in a widget the browser's keys and menu are off, and a link leaves it where it is", async () => {
  // F5 would load the whole window anew.
  const app = await showing({
    Linked: `<a href="https://example.com" style="display: block; height: 60px"></a><script>
      for (const type of ['click', 'contextmenu', 'keydown']) {
        addEventListener(type, event => setTimeout(() => {
          if (event.defaultPrevented) parent.postMessage({ stopped: type }, '*');
        }));
      }
      setInterval(() => dispatchEvent(new MouseEvent('contextmenu', { cancelable: true })), 50);
    </script>`,
  });
  const stopped = () => app.evaluate('[...new Set(heard.flatMap(({ stopped }) => stopped ?? []))]');
  await expect.poll(stopped).toEqual(['contextmenu']);
  await clickInto(app, 'iframe[style="height: 60px;"]');
  await expect.poll(stopped).toContain('click');
  await expect.poll(() => app.evaluate('document.activeElement.title')).toBe('Linked');
  await app.press('F5');
  await expect.poll(stopped).toContain('keydown');
});

/** A chat in which the agent has shown the widgets, by their titles. `heard` has what they post. */
async function showing(widgets: Readonly<Record<string, string>>): Promise<App> {
  const calls = Object.entries(widgets).map(([title, html]) => ({
    call: 'host_ui_widget',
    with: { title, html: html + TELLS_OF_POINTER },
  }));
  const app = await (await workingApp(taskScript([calls, [{ say: 'Shown' }]]))).start();
  await app.evaluate(
    `void (self.heard = [], addEventListener('message', e => heard.push(e.data)))`,
  );
  await app.click('Describe the task');
  await app.type('Draw');
  await app.click('Send');
  await app.see('Shown');
  return app;
}

/** The browser learns a little later than the page where a frame lies: until then a click misses. */
async function clickInto(app: App, css: string): Promise<void> {
  await app.evaluate('void (heard = heard.filter(message => message !== "pointed"))');
  const point = async () => {
    await app.hover({ css });
    return app.evaluate('heard.includes("pointed")');
  };
  await expect.poll(point).toBe(true);
  await app.click({ css });
}

/** Notes every connection and every datagram that comes to its addresses. */
async function listeningComputer() {
  const reached: string[] = [];
  const server = createServer(connection => {
    reached.push('connection');
    connection.destroy();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const socket = createSocket('udp4', () => reached.push('datagram')).bind(0, '127.0.0.1');
  await once(socket, 'listening');
  onTestFinished(() => {
    server.close();
    socket.close();
  });
  const addressOf = ({ port }: AddressInfo) => `127.0.0.1:${port}`;
  return {
    address: addressOf(server.address() as AddressInfo),
    udpAddress: addressOf(socket.address()),
    reached,
  };
}
