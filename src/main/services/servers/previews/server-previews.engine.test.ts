import { expect, onTestFinished, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import type { RemoteBrowserDeed } from '../../../../domain/browser/remote-browser-schema.ts';
import { DIRECT_PROJECTS_DIRECTORY } from '../../../../domain/servers/server-tasks.ts';
import { readPageElement } from '../../agent-browser/read-page-element.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { RemoteBrowserService } from './remote-browser-service.ts';
import { RemotePreviewServers } from './remote-preview-servers.ts';

const PAGE = `<title>Shop</title><body style="margin: 0">
<button id="buy" style="width: 200px; height: 100px" onclick="document.title = 'Bought'">Buy</button>
<button style="width: 200px; height: 100px" onclick="document.title = prompt('Name?')">Name</button>`;

test('a server of a task is started where it lies, seen in the browser there, and clicked', async () => {
  const port = 20_000 + Math.floor(Math.random() * 12_000);
  const { server, connections, target } = await project({
    '.tarn/launch.json': JSON.stringify({
      version: 1,
      servers: [{ name: 'web', command: 'node', args: ['web.js'], port }],
    }),
    'web.js': `console.log('here'); require('node:http').createServer((_, answer) =>
      answer.setHeader('content-type', 'text/html').end(${JSON.stringify(PAGE)})).listen(${port})`,
  });
  const servers = new RemotePreviewServers(connections);
  expect(await servers.list('chat', target)).toMatchObject([{ name: 'web', status: 'stopped' }]);
  await expect(servers.start('chat', target, 'db')).rejects.toThrow('servers-command-required');
  const { url } = await servers.start('chat', target, 'web');
  expect(url).toBe(`http://localhost:${port}`);
  expect(await servers.logs(target, 'web', 5)).toBe('here');

  let now = 0;
  const browser = new RemoteBrowserService({ connections, now: () => now });
  let view = await browser.view(target);
  expect(view.status).toBe('closed');
  const act = async (deed: RemoteBrowserDeed) => {
    now += 200;
    const { scope, instanceId, revision: expectedRevision } = await fresh();
    view = await browser.action(target, { ...deed, scope, instanceId, expectedRevision });
    return view;
  };
  const fresh = async () => {
    now += 1000;
    return browser.view(target);
  };
  await act({ kind: 'navigate', url: url ?? '' });
  await expect.poll(fresh).toMatchObject({ status: 'ready', title: 'Shop', url: `${url}/` });
  const found = await browser.inspect(target, 50, 50, false);
  expect(readPageElement(found.element, found.url)).toMatchObject({ tag: 'button', text: 'Buy' });
  await act({ kind: 'click', x: 50, y: 50 });
  await expect.poll(fresh).toMatchObject({ title: 'Bought' });
  await act({ kind: 'click', x: 250, y: 50 });
  await expect.poll(fresh).toMatchObject({ dialog: { type: 'prompt', message: 'Name?' } });
  await act({ kind: 'handleDialog', accept: true, text: 'Ann' });
  await expect.poll(fresh).toMatchObject({ title: 'Ann', dialog: null });

  // What the user saw is no longer what is there.
  const { scope, instanceId, revision: expectedRevision } = view;
  const late = {
    kind: 'reload',
    scope,
    instanceId,
    expectedRevision: expectedRevision - 1,
  } as const;
  now += 200;
  await expect(browser.action(target, late)).rejects.toThrow('remote-browser-stale-view');
  server.cause({
    operation: 'browser.view',
    changed: told => ({ ...told, image: { mime: 'image/jpeg', data: 'AAAA' } }),
  });
  await expect(fresh()).rejects.toThrow('remote-browser-invalid-frame');
  await browser.clear(target);
  expect(await fresh()).toMatchObject({ status: 'closed' });

  await servers.stopAll('chat', target);
  expect(await servers.list('chat', target)).toMatchObject([{ status: 'stopped', url: null }]);
  await expect(fetch(url ?? '')).rejects.toThrow();
});

test('a server that is too old for this has no servers, and says so when one is started', async () => {
  const { server, connections, target } = await project({});
  server.cause({ operation: 'servers.list', times: 2, what: 'html' });
  const servers = new RemotePreviewServers(connections);
  expect(await servers.list('chat', target)).toEqual([]);
  const start = servers.start('chat', target, 'web');
  await expect(start).rejects.toThrow('remote-server-features-unavailable');
});

async function project(files: Readonly<Record<string, string>>) {
  const server = await startTestServer();
  const connections = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => connections.close());
  const { id: connectionId } = await connections.add(server.input);
  const directory = `${DIRECT_PROJECTS_DIRECTORY}/${await server.addProject('Shop', files)}/workspace`;
  return { server, connections, target: { connectionId, directory } };
}
