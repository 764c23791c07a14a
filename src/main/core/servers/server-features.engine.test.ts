/** What the agents of a server have of the user's, on a server of today and on one that was never updated. */
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeCertificate } from '../../../../stand-ins/certificate.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import { openSitePage } from '../../../../test/support/window/component-page.ts';
import { CONNECTOR_CATALOG } from '../../../domain/connectors/connector-catalog.ts';
import { DIRECT_PROJECTS_DIRECTORY as PLACE } from '../../../domain/servers/server-tasks.ts';
import { signedInService, signInAt } from '../../services/connectors/fixtures/signed-in-service.ts';
import { redactSecrets } from '../../services/log/secrets.ts';
import { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { SkillsService } from '../../services/skills/skills-service.ts';
import { readProfileSetting, saveProfileSetting } from '../../services/store/profile-settings.ts';
import { createServerFeatures } from './create-server-features.ts';

const SERVERS = [
  ['a server of today', false],
  ['a server that was never updated', true],
] as const;

/** A command that every stand-in server has. */
const COMMAND = {
  ...{ id: 'reader', name: 'Reader', url: '', enabled: true, shareCredentials: true },
  command: ['C:\\Programs\\node', '/opt/tools/browser.ts'],
  environment: { ACCOUNT: 'the-users-own-secret' },
};

test.each(SERVERS)('%s takes skills whole, and lays out those of a task', async (_, isOld) => {
  const { id, folder, skills, local, profile } = await featuresOf(isOld);
  for (const name of ['report', 'letter']) {
    await local.save(null, { name, description: `Makes a ${name}`, body: 'Follow the steps.' });
  }
  writeFileSync(join(profile, 'skills/report/make.py'), 'print(1)');
  writeFileSync(join(profile, 'skills/letter/fold.swift'), '');

  await expect(skills.publish(id, PLACE, ['report', 'gone', 'letter'])).rejects.toThrow(
    'skill-export-not-found',
  );
  expect(await skills.list(id, PLACE)).toMatchObject([{ name: 'report', available: true }]);
  expect(await skills.publish(id, PLACE, ['letter'])).toMatchObject([
    { name: 'report', fileCount: 2, reason: null },
    { name: 'letter', available: false, missing: ['desktop-only'] },
  ]);
  expect(passwordsOf(folder)).not.toContain('Follow the steps');

  const { names, versions, system } = await skills.prepare(id, PLACE);
  expect(names).toEqual(['report']);
  expect(system).toContain('Makes a report');
  const laidOut = join(folder, 'engine/skills', versions.report ?? '', 'report');
  expect(readdirSync(laidOut).sort()).toEqual(['SKILL.md', 'make.py']);

  await skills.setEnabled(id, PLACE, 'report', false);
  expect((await skills.prepare(id, PLACE)).system).toBe('');
  await expect(skills.prepare(id, PLACE, ['report'])).rejects.toThrow('skill-selection');
  await skills.remove(id, PLACE, 'report');
  expect(await skills.list(id, PLACE)).toMatchObject([{ name: 'letter' }]);
});

test.each(SERVERS)('%s runs a command of this computer until it is removed', async (_, isOld) => {
  const { id, folder, features } = await featuresOf(isOld);
  const unshared = features.configure(id, PLACE, { ...COMMAND, shareCredentials: false });
  await expect(unshared).rejects.toThrow('remote-connector-consent-required');
  const foreign = features.configure(id, PLACE, { ...COMMAND, command: ['bash'] });
  await expect(foreign).rejects.toThrow('remote-connector-command-unsupported');

  const added = await features.configure(id, PLACE, COMMAND);
  expect(added).toMatchObject({ name: 'Reader', status: 'connected', hosted: 'command' });
  await features.configure(id, PLACE, { ...COMMAND, name: 'Renamed' });
  expect(await features.list(id, PLACE)).toMatchObject([{ id: added.id, name: 'Renamed' }]);

  const late = features.configure(id, PLACE, COMMAND);
  const removed = features.remove(id, PLACE, added.id);
  await expect(late).rejects.toThrow('remote-connector-operation-cancelled');
  await removed;
  expect(await features.list(id, PLACE)).toEqual([]);
  expect(passwordsOf(folder)).not.toContain('the-users-own-secret');
});

test('a server reaches a tool server at its address, with the token that it was given', async () => {
  const certificate = await makeCertificate('tools.test');
  const asked = new Set<string | undefined>();
  const tools = createServer(certificate, async (request, response) => {
    asked.add(request.headers.authorization);
    const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
    await new McpServer({ name: 'tools', version: '1' }).connect(transport as Transport);
    await transport.handleRequest(request, response);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => {
    tools.closeAllConnections();
    tools.close();
  });
  await once(tools, 'listening');
  const { id, features } = await featuresOf(false, certificate.cert);
  const { port } = tools.address() as AddressInfo;
  const connector = { id: 'own', name: 'Own', enabled: true, url: `https://localhost:${port}/mcp` };
  const secrets = { shareCredentials: true, bearerToken: 'token-of-the-tools' };
  const added = await features.configure(id, PLACE, { ...connector, ...secrets });
  expect(added).toMatchObject({ name: 'Own', status: 'connected' });
  expect([...asked]).toEqual(['Bearer token-of-the-tools']);
  expect(redactSecrets('The token-of-the-tools is wrong')).toBe('The *** is wrong');
});

test('a server gets a sign-in of its own, which ends with its connector or the server', async () => {
  const service = await signedInService();
  const { entry } = service;
  vi.spyOn(CONNECTOR_CATALOG, 'find').mockReturnValue(entry);
  onTestFinished(() => void vi.restoreAllMocks());
  const { id, folder, features, forgetServerSignIns, pages, store } = await featuresOf(false);
  await using browser = await openSitePage();
  const { name, url } = entry;
  const connector = {
    ...{ id: 'remote_notes', name, url, catalogId: entry.id },
    ...{ enabled: false, shareCredentials: true },
  };
  const elsewhere = { ...connector, url: 'https://elsewhere.test/mcp' };
  await expect(features.configure(id, PLACE, elsewhere)).rejects.toThrow('consent-required');

  const adding = features.configure(id, PLACE, connector);
  await Promise.race([adding, expect.poll(() => pages.length).toBe(1)]);
  await signInAt(browser.page, pages[0]);
  const added = await adding;
  expect(added).toMatchObject({ name: 'Notes', catalogId: 'notes', enabled: false });
  const [record] = JSON.parse(readFileSync(join(folder, 'connectors.json'), 'utf8'));
  const { TARN_CONNECTOR_CREDENTIALS: given } = record.definition.environment;
  expect(JSON.parse(given).tokens.access_token).toBe(service.used[0]);

  const row = `server-connector-auth:${id}:${added.id}`;
  expect(readProfileSetting(store, row, null)).toEqual(expect.any(String));
  service.expireTokens();
  const again = features.configure(id, PLACE, { ...connector, name: 'Again' });
  again.catch(() => {});
  await features.remove(id, PLACE, 'remote_notes');
  await expect(again).rejects.toThrow(/cancelled/);
  expect(readProfileSetting(store, row, 'none')).toBeNull();
  expect(await features.list(id, PLACE)).toEqual([]);

  pages.length = 0;
  const last = features.configure(id, PLACE, connector);
  last.catch(() => {});
  await expect.poll(() => pages.length).toBe(1);
  saveProfileSetting(store, row, 'sealed');
  await forgetServerSignIns(id);
  await expect(last).rejects.toThrow(/cancelled/);
  expect(readProfileSetting(store, row, 'none')).toBe('none');
});

async function featuresOf(isOld: boolean, trusted?: string) {
  const folder = temporaryFolder();
  const server = await startTestServer({ folder, isOld, trusted });
  const { store } = openedStore();
  const connections = new RemoteConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id } = await connections.add(server.input);
  const profile = temporaryFolder();
  const local = new SkillsService(profile, { homes: () => ({ home: profile, env: {} }) });
  const pages: string[] = [];
  const { platform } = testPlatform({ openExternal: async page => void pages.push(page) });
  const { close, ...services } = createServerFeatures(
    { platform, store, account: { vault: testVault() }, skills: { load: async () => local } },
    connections,
  );
  onTestFinished(close);
  return { ...services, id, folder, local, profile, pages, store };
}

/** Those of the server's engine, among which nothing of ours may stay. */
function passwordsOf(folder: string): string {
  try {
    return readFileSync(join(folder, 'engine/.local/share/opencode/auth.json'), 'utf8');
  } catch {
    return '';
  }
}
