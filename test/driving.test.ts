/** A user at one computer works with another one of theirs, by what both windows show. */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { RemoteControlState } from '../src/domain/computers/remote-control.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import type { App } from './support/application/app.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { createAppProfile } from './support/application/app-profile.ts';
import { appOnDesktop, workingApp } from './support/application/working-app.ts';
import { codeFor } from './support/computers/authenticator.ts';
import { disposableFolder } from './support/disposable-folder.ts';

test('the other computer is driven with its own folders and chats, until it only lets itself be watched or is gone', async () => {
  const here = await appOnDesktop(() => [{ say: 'The reply' }]);
  const there = await createAppProfile({ router: here.router });
  onTestFinished(() => there[Symbol.asyncDispose]());
  mkdirSync(join(here.home, 'Holidays'));
  mkdirSync(join(there.home, 'Reports'));
  const [own, other] = await Promise.all([
    here.start({ env: systemSpeaks('en') }),
    there.start({ env: systemSpeaks('ru') }),
  ]);
  const [ownId, otherId] = [await deviceId(own), await deviceId(other)];
  await own.call('remoteControl.rename', ownId, 'Home');
  await own.call('remoteControl.rename', otherId, 'Office');
  // What the other user has made of their window is not for this one.
  await other.call('settings.save', { sidebarCollapsed: true, theme: 'dark' });
  await openRemoteSettings(other);
  await other.click({ css: '.remote-hosting [role=switch]' });

  const { hands } = own;
  await hands.click(/^Home/);
  await hands.click(/^Office/);
  await own.see({ css: '.switcher.is-remote' });
  await hands.click(/^Files and folders/);
  await hands.click('Add folder');
  await own.see('A folder on Office');
  await hands.click(/^Reports/);
  expect(await own.shows('Holidays')).toBe(false);
  expect(await other.shows('Reports')).toBe(false);
  await hands.click('Choose folder');
  await own.gone('A folder on Office');
  await hands.press('Escape');
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('Привет');
  await hands.press('Enter');
  await own.see('The reply');
  expect(await other.call('agent.listChats')).toMatchObject([
    { settings: { folders: [{ path: join(there.home, 'Reports') }] } },
  ]);
  expect(await own.call('agent.listChats')).toEqual([]);

  await other.call('remoteControl.setPolicy', { levels: { [ownId]: 'view' } });
  await own.see('New task on this computer');
  // Whoever was still writing for the other computer gives this one nothing to do.
  await hands.type('Ещё\n');
  expect(await other.call('agent.listChats')).toHaveLength(1);
  expect(await own.call('agent.listChats')).toEqual([]);

  await other.call('remoteControl.setPolicy', { levels: {} });
  await hands.click(/^Office/);
  await hands.click(/^Home/);
  await hands.click(/^Home/);
  await hands.click(/^Office/);
  await own.gone('New task on this computer');
  await other.stop();
  await own.see(/offline since/);
  expect(await own.call('agent.listChats')).toEqual([]);
});

test('a message for a computer that is off waits in the window, and is answered there once it is back', async () => {
  const { own, other, there } = await homeAndOffice();
  await other.call('sandbox.confirmHostAccess');
  const { id } = (await other.call('agent.createChat', DEFAULT_TASK_SETTINGS)) as ChatRecord;
  await other.call('agent.rename', id, 'The report');
  await own.click('All chats');
  await own.see('The report');
  await other.stop();
  await own.click(/^Home/);
  await own.click(/^Office/);
  await own.click('The report');
  await own.click({ css: 'form.composer-box textarea' });
  await own.type('Finish it');
  await own.press('Enter');
  await own.see({ css: '.deferred-messages' });

  await there.start();
  await own.see('The reply');
  await own.gone({ css: '.deferred-messages' });
});

test('a task that starts by itself is made for the other computer, which keeps and runs it', async () => {
  const { own, other } = await homeAndOffice();
  await own.click('Scheduled');
  await own.click({ css: '.page-actions .btn' });
  await own.click('This computer');
  await own.click('Office');
  await own.click({ css: '.schedule-prompt-field' });
  await own.type('Collect the mail');
  await own.click({ css: '.schedule-editor input' });
  await own.type('Mail');
  await own.click('Create task');
  await own.see({ css: '.schedule-row' });
  await expect
    .poll(() => other.call('scheduled.list'))
    .toMatchObject([{ prompt: 'Collect the mail' }]);
  expect(await own.call('scheduled.list')).toEqual([]);

  await own.click('Run now');
  await expect.poll(() => other.call('agent.listChats')).toMatchObject([{ status: 'done' }]);
});

test('an authenticator that reads the picture is linked by its code', async () => {
  const profile = await createAppProfile();
  onTestFinished(() => profile[Symbol.asyncDispose]());
  const app = await profile.start({ env: systemSpeaks('ru') });
  await deviceId(app);
  await app.choose({ theme: 'dark' });
  await openRemoteSettings(app);
  await app.click({ css: '.remote-hosting [role=switch]' });
  await app.click('Разрешить веб-версии подтверждать действия вне песочницы');
  await app.see({ css: '.qr-code' });
  using folder = disposableFolder();
  const picture = join(folder.path, 'screen.png');
  const read = async () => {
    await app.screenshot(picture);
    return execFileSync('zbarimg', ['--quiet', '--raw', picture], { encoding: 'utf8' });
  };
  await expect.poll(() => read().catch(() => '')).toContain('otpauth://totp/Tarn%20Verdal');
  const secret = new URL((await read()).trim()).searchParams.get('secret') ?? '';
  const isAllowed = async () => (await stateOf(app)).policy.webApprovals;

  await app.type('12 34x5');
  await app.press('Enter');
  expect(await isAllowed()).toBe(false);
  await app.press('Control+a');
  await app.type(codeFor(secret));
  await app.press('Enter');
  await app.gone({ css: '.qr-code' });
  expect(await isAllowed()).toBe(true);
});

/** "Home" may drive "Office". */
async function homeAndOffice() {
  const here = await workingApp(() => [{ say: 'The reply' }]);
  const there = await createAppProfile({ router: here.router });
  onTestFinished(() => there[Symbol.asyncDispose]());
  const env = systemSpeaks('en');
  const [own, other] = await Promise.all([here.start({ env }), there.start({ env })]);
  await own.call('remoteControl.rename', await deviceId(own), 'Home');
  await own.call('remoteControl.rename', await deviceId(other), 'Office');
  await other.call('remoteControl.enable');
  await own.see(/^Home/);
  return { own, other, there };
}

async function openRemoteSettings(app: App): Promise<void> {
  await app.press('Control+,');
  await app.click({ css: '.settings-nav [title="Удалённое управление"]' });
}

async function stateOf(app: App): Promise<RemoteControlState> {
  return (await app.call('remoteControl.state')) as RemoteControlState;
}

async function deviceId(app: App): Promise<string> {
  await expect.poll(async () => (await stateOf(app)).connected).toBe(true);
  return (await stateOf(app)).device?.id ?? '';
}
