import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { makerKeys, releaseFeed } from '../../../../test/support/release-feed.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { UpdateState } from '../../../domain/updates/update-state.ts';
import { Emitter } from '../../../shared/emitter.ts';
import { PackageUpdater, type Updater, type UpdaterEvent } from './package-updater.ts';
import { type UpdateHost, UpdateService } from './update-service.ts';

const HOUR = 3_600_000;

/** An installed version 1.0.0 with a feed of its own. */
async function installed({ automatic = true, ...changes }: Partial<UpdateHost & Flags> = {}) {
  const feed = await releaseFeed();
  const folder = temporaryFolder();
  const downloads = join(folder, 'updates');
  if (automatic) writeFileSync(join(folder, 'app-update.yml'), 'provider: generic\n');
  const states: UpdateState[] = [];
  const settings = { auto: true };
  const clock = { now: HOUR };
  const installations: { readonly name: string; readonly restart: boolean }[] = [];
  const log = vi.fn();
  const quit = vi.fn();
  const service = new UpdateService(
    { auto: () => settings.auto, channel: 'stable', log, onState: state => states.push(state) },
    {
      os: 'linux',
      arch: 'x64',
      version: '1.0.0',
      packaged: true,
      resourcesPath: folder,
      feedBases: { stable: feed.base, nightly: `${feed.base}/night` },
      now: () => clock.now,
      packageOwner: async () => 'deb',
      createUpdater: async kind =>
        new PackageUpdater({
          version: '1.0.0',
          arch: 'x64',
          kind,
          key: feed.key,
          folder: downloads,
          quit,
          installAfterQuit: (file, _, restart) =>
            installations.push({ name: basename(file), restart }),
        }),
      ...changes,
    },
  );
  return { feed, downloads, service, states, settings, clock, installations, log, quit };
}

interface Flags {
  /** Whether the build may install updates. */
  readonly automatic: boolean;
}

test('a newer version is downloaded, and installed when the application ends', async () => {
  const { feed, service, states, downloads, installations } = await installed();
  feed.publish('1.0.1');
  await service.start();
  await expect.poll(() => service.current().downloaded).toBe(true);
  expect(service.current()).toEqual({
    version: '1.0.001',
    downloaded: true,
    installing: false,
    progress: null,
    manual: null,
    automatic: true,
    channel: 'stable',
  });
  expect(states.map(({ progress }) => progress)).toContain(100);
  const name = 'tarn-verdal-1.0.1-linux-amd64.deb';
  expect(readFileSync(join(downloads, name), 'utf8')).toBe('1.0.1');
  service.dispose();
  expect(installations).toEqual([{ name, restart: false }]);
});

test.each([
  ['a changed byte', '1.0.2', 'update-not-genuine'],
  ['more than announced', '1.0.1 and more', 'update-not-downloaded'],
  ['less than announced', '1', 'update-not-genuine'],
])('a download with %s is thrown away', async (_, contents, reason) => {
  const { feed, service, settings, downloads, installations } = await installed();
  const file = feed.publish('1.0.1');
  feed.files.set(file, contents);
  settings.auto = false;
  await service.start();
  await expect(service.install()).rejects.toThrow(reason);
  expect(service.current()).toMatchObject({ downloaded: false, installing: false, progress: null });
  expect(readdirSync(downloads)).toEqual([]);
  settings.auto = true;
  service.dispose();
  expect(installations).toEqual([]);
});

test('a newer version ends the download of the one before it', async () => {
  const events = new Emitter<UpdaterEvent>();
  const updater = { events, setFeedURL() {}, async checkForUpdates() {}, dispose() {} };
  const { service, states } = await installed({
    createUpdater: async () => updater as unknown as Updater,
  });
  await service.start();
  events.emit({ type: 'update-available', version: '1.0.1' });
  events.emit({ type: 'download-progress', percent: 41.9 });
  events.emit({ type: 'update-available', version: '1.0.1' });
  events.emit({ type: 'download-progress', percent: 41.2 });
  events.emit({ type: 'update-available', version: '1.0.2' });
  expect(states.map(({ version, progress }) => [version, progress])).toEqual([
    [null, null],
    ['1.0.001', null],
    ['1.0.001', 41],
    ['1.0.002', null],
  ]);
  service.dispose();
});

test('a package that somebody else has signed is not even downloaded', async () => {
  const { feed, service, log } = await installed();
  const file = feed.publish('1.0.1', { signer: makerKeys().privateKey });
  await service.start();
  expect(log).toHaveBeenLastCalledWith(expect.stringContaining('update check failed: '));
  await expect(service.check()).rejects.toThrow('update-not-genuine');
  expect(feed.asked).not.toContain(file);
});

test('whoever asks for an update waits for its download, then the application starts again', async () => {
  const { feed, service, settings, installations, quit } = await installed();
  settings.auto = false;
  feed.publish('1.0.1');
  await service.start();
  expect(service.current()).toMatchObject({ version: '1.0.001', downloaded: false });
  const first = service.install();
  expect(await service.install()).toBe(true);
  expect(await first).toBe(true);
  expect(quit).toHaveBeenCalledOnce();
  service.dispose();
  expect(installations).toEqual([{ name: 'tarn-verdal-1.0.1-linux-amd64.deb', restart: true }]);
});

test('what came from a channel that the user has left is not installed', async () => {
  const { feed, service, installations } = await installed();
  feed.publish('1.1.0-nightly.20300101', { channel: '/night' });
  feed.publish('1.0.0');
  await service.start();
  expect(await service.check()).toMatchObject({ enabled: true, version: null });
  await service.setChannel('nightly');
  await expect.poll(() => service.current().downloaded).toBe(true);
  const switched = service.setChannel('stable');
  expect(service.current()).toMatchObject({ channel: 'stable', version: null, downloaded: false });
  service.dispose();
  await switched;
  expect(installations).toEqual([]);
});

test.each([
  ['belongs to no package', { packageOwner: async () => null }],
  ['has no updates of its own', { automatic: false }],
])('a build that %s offers the installer', async (_, build) => {
  const { feed, service, states } = await installed(build);
  const file = feed.publish('1.0.1');
  await service.start();
  const manual = { version: '1.0.1', url: `${feed.base}${file}` };
  expect(await service.check()).toMatchObject({ enabled: false, version: null, manual });
  expect(states).toHaveLength(1);
  expect(await service.install()).toBe(false);
  feed.publish('1.0.0');
  expect(await service.check()).toMatchObject({ manual: null });
  feed.files.clear();
  await expect(service.check()).rejects.toThrow('the download list answered 404');
  service.dispose();
});

test('a channel that is chosen while the other one is read is read at once', async () => {
  const { feed, service } = await installed({ automatic: false });
  feed.publish('1.0.1');
  feed.publish('1.1.0-nightly.20300101', { channel: '/night' });
  await service.start();
  const checked = service.check();
  await service.setChannel('nightly');
  await checked;
  expect(service.current().manual?.version).toBe('1.1.0-nightly.20300101');
  service.dispose();
});

test.each([
  ['a development build', { packaged: false }],
  ['a build without feeds', { feedBases: { stable: '', nightly: '' } }],
])('%s asks nobody for updates', async (_, build) => {
  const { feed, service } = await installed(build);
  await service.start();
  service.wake();
  await service.setChannel('nightly');
  expect(await service.check()).toMatchObject({ enabled: false, channel: 'nightly' });
  expect(await service.install()).toBe(false);
  expect(feed.asked).toEqual([]);
});

test('a computer that wakes up looks again when the last look is ten minutes old', async () => {
  const { feed, service, clock } = await installed();
  feed.publish('1.0.0');
  await service.start();
  clock.now += HOUR / 12;
  service.wake();
  expect(feed.asked).toHaveLength(1);
  clock.now += HOUR / 12;
  service.wake();
  await expect.poll(() => feed.asked).toHaveLength(2);
  service.dispose();
});
