import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import {
  startTestComputer,
  startTwoComputers,
} from '../../../../test/support/computers/test-computer.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';

test('the application of another computer is used from here, and its folders are chosen here', async () => {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { here, there, thereId, chatId } = await startTwoComputers(router);
  const drive = (method: string, ...args: readonly unknown[]) =>
    here.call('remoteControl.portCall', thereId, method, args);
  await here.call('remoteControl.portEvents', thereId, true);

  await drive('agent.rename', chatId, 'Driven');
  const heard = () => here.told.flatMap(event => (event.type === 'port' ? [event.event] : []));
  const renamed = { type: 'chat.updated', chat: expect.objectContaining({ title: 'Driven' }) };
  await expect.poll(heard).toContainEqual({ port: 'agent', event: renamed });
  await expect(drive('agent.rename', 'nobody', 'x')).rejects.toMatchObject({
    code: 'unknown-chat',
  });

  const parent = temporaryFolder();
  const folder = join(parent, 'Pictures');
  mkdirSync(folder);
  const picked = drive('sandbox.pickFolder');
  const picks = () => here.told.flatMap(event => (event.type === 'pick' ? [event.pick] : []));
  await expect.poll(picks).toMatchObject([{ deviceId: thereId, kind: 'folder' }]);
  const page = await here.call('remoteControl.browseComputer', thereId, parent, false);
  expect(page.folders).toContainEqual({ name: 'Pictures', path: folder });
  await here.call('remoteControl.answerPick', picks()[0]?.id ?? '', [folder]);
  expect(await picked).toBe(folder);
  expect(await there.call('folders.list')).toEqual([folder]);

  const file = Buffer.from('From here').toString('base64');
  const uploaded = await here.call('remoteControl.portUpload', thereId, 'a.txt', file);
  expect(uploaded).toMatchObject({ name: 'a.txt', kind: 'file', size: 9 });
  const url = await drive('files.widgetUrl', '<p>Made over there</p>');
  const widget = await here.call('remoteControl.portFile', thereId, String(url));
  expect(Buffer.from(widget.data, 'base64').toString()).toContain('Made over there');

  await there.call('remoteControl.disable');
  await expect.poll(async () => (await here.state()).devices.some(one => one.hosting)).toBe(false);
  await expect(drive('agent.listChats')).rejects.toThrow('remote-control-peer-hosting-off');
});

test('the host of a browser drives computers with the rights of a browser, and is none itself', async () => {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { there, thereId } = await startTwoComputers(router);
  const web = await startTestComputer(router, { localExecution: false });
  await expect(web.call('remoteControl.enable')).rejects.toThrow(
    'remote-control-web-hosts-nothing',
  );
  const webId = await web.deviceId();
  const view = await web.call('remoteControl.open', thereId, null);
  expect(view).toMatchObject({ level: 'drive', desktopActions: false, approvalCode: true });
  const known = (await there.state()).devices.find(({ id }) => id === webId);
  expect(known).toMatchObject({ name: 'Tarn Verdal Web', platform: 'web', hosting: false });
});
