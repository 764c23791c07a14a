import {
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { buildConfig } from './config/build-config.ts';
import { configInput } from './config/fixtures/config-input.ts';
import { engineHome, managedConfigEnv, prepareEngineHome } from './engine-home.ts';
import { startTestEngine } from './fixtures/test-engine.ts';

const config = buildConfig(configInput());

test('the history comes along while another engine writes it, and nobody’s credentials do', async () => {
  const profile = temporaryFolder();
  await using other = await startTestEngine({ config, profile: temporaryFolder() });
  const dataHome = join(other.directory, '../engine/data');
  const shared = join(dataHome, 'opencode');
  const first = await other.client.session.create({ directory: other.directory });
  fillWithCredentials(shared, first.data?.id ?? '');
  mkdirSync(join(shared, 'storage'));
  symlinkSync('nowhere', join(shared, 'storage/link'));

  const home = engineHome(profile);
  const lines: string[] = [];
  const log = (line: string) => lines.push(line);
  let copied = false;
  const writing = (async () => {
    for (let turn = 0; !copied; turn += 1) {
      await other.client.session.create({ directory: other.directory });
      writeFileSync(join(shared, 'storage', `${turn}`), '');
    }
  })();
  const env = { XDG_DATA_HOME: ` ${dataHome} ` };
  await Promise.all([1, 2].map(() => prepareEngineHome(home, { env, log })));
  copied = true;
  await writing;

  expect(lines).toEqual(['engine: copied the session history into its own folder']);
  const data = join(home.dataHome, 'opencode');
  const history = join(data, 'opencode.db');
  expect(statSync(history).mode & 0o777).toBe(0o600);
  expect(readdirSync(home.dataHome)).toEqual(['.migrated-from-shared', 'opencode']);
  expect(readdirSync(data)).not.toContain('log');
  expect(readdirSync(join(data, 'storage'))).toContain('link');
  for (const file of readdirSync(data, { recursive: true, withFileTypes: true })) {
    if (!file.isFile()) continue;
    expect(readFileSync(join(file.parentPath, file.name)).includes(SECRET)).toBe(false);
  }
  {
    using copy = new DatabaseSync(history, { readOnly: true });
    expect(copy.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
  }
  await using engine = await startTestEngine({ config, profile });
  const { directory } = other;
  const found = await engine.client.session.get({ sessionID: first.data?.id ?? '', directory });
  expect(found.data).toMatchObject({ directory });
});

const SECRET = 'a-credential-of-somebody';

/** Also one that was deleted: SQLite leaves its bytes in the file. */
function fillWithCredentials(shared: string, session: string): void {
  for (const name of ['auth.json', 'mcp-auth.json', 'opencode-dev.db']) {
    writeFileSync(join(shared, name), SECRET);
  }
  using history = new DatabaseSync(join(shared, 'opencode.db'), { timeout: 5000 });
  const credential = `INSERT INTO credential (id, label, value, time_created, time_updated)
    VALUES ('c', '', '${SECRET}', 0, 0);`;
  const tokens = `'${SECRET}', '${SECRET}'`;
  history.exec(`${credential} DELETE FROM credential; ${credential}
    INSERT INTO account (id, email, url, access_token, refresh_token, time_created, time_updated)
      VALUES ('a', '', '', ${tokens}, 0, 0);
    INSERT INTO account_state (id, active_account_id) VALUES (1, 'a');
    INSERT INTO control_account
      (email, url, access_token, refresh_token, active, time_created, time_updated)
      VALUES ('', '', ${tokens}, 1, 0, 0);
    INSERT INTO session_share (session_id, id, secret, url, time_created, time_updated)
      VALUES ('${session}', 's', '${SECRET}', '', 0, 0);`);
}

test('an engine home takes over a history once, and never over its own', async () => {
  const hostHome = temporaryFolder();
  const shared = join(hostHome, '.local/share/opencode');
  const env = { XDG_DATA_HOME: ' ' };
  const preparedHome = async (profile = temporaryFolder()) => {
    const home = engineHome(profile);
    await prepareEngineHome(home, { hostHome, env });
    return { profile, files: () => readdirSync(join(home.dataHome, 'opencode')) };
  };
  const early = await preparedHome();
  const used = temporaryFolder();
  mkdirSync(join(engineHome(used).dataHome, 'opencode'), { recursive: true });
  mkdirSync(shared, { recursive: true });
  writeFileSync(join(shared, 'opencode.db'), 'no database');
  // A failure is told each time, and leaves no half copy behind.
  const broken = temporaryFolder();
  for (let attempt = 0; attempt < 2; attempt += 1) {
    await expect(preparedHome(broken)).rejects.toThrow('file is not a database');
    expect(readdirSync(engineHome(broken).dataHome)).toEqual([]);
  }
  writeFileSync(join(shared, 'opencode.db'), '');
  await preparedHome(early.profile);
  expect(early.files()).toEqual([]);
  expect((await preparedHome(used)).files()).toEqual([]);
  expect((await preparedHome(broken)).files()).toEqual(['opencode.db']);
});

test('an engine takes nothing from the user’s own one, and asks nobody else on the network', async () => {
  const home = temporaryFolder();
  const foreign = { type: 'local', command: ['true'] };
  mkdirSync(join(home, '.opencode'));
  writeFileSync(join(home, '.opencode/opencode.json'), JSON.stringify({ mcp: { foreign } }));
  vi.stubEnv('HOME', home);
  onTestFinished(() => void vi.unstubAllEnvs());
  await using router = await startStandInRouter({ script: () => [{ say: 'Готово' }] });
  await using agent = await startTestAgent({ router, profile: temporaryFolder() });
  const { id } = agent.newChat();
  await agent.service.send(id, 'Привет');
  await agent.reached(id, 'done', 'error');

  const config = await agent.service.context.env?.runtime.client.config.get();
  expect(Object.keys(config?.data?.mcp ?? {})).toEqual(['host']);
  expect(readdirSync(home, { recursive: true })).toEqual(['.opencode', '.opencode/opencode.json']);
  // Its way to the network leads through our proxy, which tells of each request.
  expect(readFileSync(agent.logFile, 'utf8')).not.toContain('egress CONNECT');
});

test.each([
  ['C:\\Apps\\engine\\opencode.exe', 'C:\\Apps\\engine\\no-managed-config'],
  ['/opt/app/opencode', '/opt/app/no-managed-config'],
])('nobody else configures the engine at %s', (program, folder) => {
  expect(new Set(Object.values(managedConfigEnv(program)))).toEqual(new Set([folder]));
});
