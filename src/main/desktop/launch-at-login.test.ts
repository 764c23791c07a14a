import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { applyLaunchAtLogin, type LoginHost } from './launch-at-login.ts';

afterEach(() => vi.unstubAllEnvs());

function host(changes: Partial<LoginHost> = {}) {
  const log = vi.fn();
  const setLoginItem = vi.fn();
  const host: LoginHost = {
    os: 'linux',
    packaged: true,
    executable: '/opt/tarn',
    env: {},
    setLoginItem,
    log,
    ...changes,
  };
  return { ...host, log, setLoginItem };
}

test('the entry starts the application whatever its path holds, and goes again', () => {
  const home = temporaryFolder();
  const linux = host({
    executable: '/opt/My 100% $app/`tarn`',
    env: { XDG_CONFIG_HOME: join(home, 'settings') },
  });
  const file = join(home, 'settings/autostart/tarn-verdal.desktop');
  applyLaunchAtLogin(true, linux);
  expect(readFileSync(file, 'utf8')).toBe(
    String.raw`[Desktop Entry]
Type=Application
Name=Tarn Verdal
Exec="/bin/sh" "-c" "exec \\"\\$@\\"" "tarn-verdal" "/opt/My 100%% \\$app/\\${'`'}tarn\\${'`'}" "--hidden"
X-GNOME-Autostart-enabled=true
NoDisplay=false
`,
  );
  expect(statSync(file).mode & 0o777).toBe(0o644);

  applyLaunchAtLogin(false, linux);
  applyLaunchAtLogin(false, linux);
  expect(statSync(file, { throwIfNoEntry: false })).toBeUndefined();
  expect(linux.log).not.toHaveBeenCalled();
});

test('a settings folder that is no whole path is not the user’s', () => {
  const home = temporaryFolder();
  vi.stubEnv('HOME', home);
  applyLaunchAtLogin(true, host({ env: { XDG_CONFIG_HOME: 'settings' } }));
  expect(readFileSync(join(home, '.config/autostart/tarn-verdal.desktop'), 'utf8')).toContain(
    '"/opt/tarn" "--hidden"',
  );
});

test('a failure is only logged', () => {
  const file = join(temporaryFolder(), 'file');
  writeFileSync(file, '');
  const linux = host({ env: { XDG_CONFIG_HOME: file } });
  applyLaunchAtLogin(true, linux);
  expect(linux.log).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^login item: ENOTDIR/));
});

test('other systems keep the list themselves, and a development build stays off it', () => {
  const windows = host({ os: 'win32', executable: 'C:\\Tarn.exe' });
  applyLaunchAtLogin(true, windows);
  expect(windows.setLoginItem).toHaveBeenCalledWith({
    openAtLogin: true,
    path: 'C:\\Tarn.exe',
    args: ['--hidden'],
  });
  const mac = host({ os: 'darwin' });
  applyLaunchAtLogin(false, mac);
  expect(mac.setLoginItem).toHaveBeenCalledWith({ openAtLogin: false });

  const development = host({ os: 'darwin', packaged: false });
  applyLaunchAtLogin(true, development);
  expect(development.setLoginItem).not.toHaveBeenCalled();
  expect(development.log).toHaveBeenCalledWith(
    'login item: not registered in a development build (wanted on)',
  );
});
