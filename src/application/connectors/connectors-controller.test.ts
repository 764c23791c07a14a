import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ConnectorEntry } from '../../domain/settings/settings-document.ts';

const LINEAR: ConnectorEntry = {
  id: 'linear',
  catalogId: 'linear',
  name: 'Linear',
  url: 'https://mcp.linear.app/mcp',
  auth: 'oauth',
  enabled: true,
  status: 'connected',
};

async function openWindow(answers: Answers = {}) {
  const host = await startScriptedWindow({
    'agent.listChats': [chat('open')],
    'agent.updateSettings': undefined,
    'settings.disconnectConnector': undefined,
    ...answers,
  });
  const { connectors, store, chats } = host.app;
  chats.selectChat('open');
  return {
    ...host,
    connectors,
    listed: () => store.get().settings.connectors.map(({ id, status }) => `${id} ${status}`),
    /** For new tasks, the draft and the open chat. */
    selected: () => {
      const { settings, draftSettings, chats } = store.get();
      const tasks = [settings.defaultTask, draftSettings, chats[0]?.settings];
      return tasks.map(task => task?.tools.connectors.join());
    },
  };
}

test('a service is listed while it is connected, and chosen for every task at hand', async () => {
  const { connectors, listed, selected, hold, argumentsOf } = await openWindow();
  const answer = hold('settings.connectConnector');
  const added = connectors.addConnector('linear');
  await expect.poll(() => argumentsOf('settings.connectConnector')).toEqual([['linear']]);
  expect(listed()).toEqual(['linear unknown']);
  answer(LINEAR);
  await added;
  expect(listed()).toEqual(['linear connected']);
  expect(selected()).toEqual(['linear', 'linear', 'linear']);
  await connectors.removeConnector('linear');
  expect(argumentsOf('settings.disconnectConnector')).toEqual([['linear']]);
  expect(listed()).toEqual([]);
  expect(selected()).toEqual(['', '', '']);
});

test('a service that can’t be connected stays listed, and says why', async () => {
  const failure = new VerdalError('connector-sign-in-timeout');
  const { connectors, listed } = await openWindow({ 'settings.connectConnector': failure });
  await expect(connectors.addConnector('linear')).rejects.toThrow('connector-sign-in-timeout');
  await expect(connectors.addConnector('exa')).rejects.toThrow();
  expect(listed()).toEqual(['linear auth-required', 'exa error']);
});

test('a sign-in that the user cancels writes nothing when it ends', async () => {
  const { connectors, listed, hold, argumentsOf } = await openWindow();
  const answer = hold('settings.connectConnector');
  const added = connectors.addConnector('linear');
  await expect.poll(() => argumentsOf('settings.connectConnector').length).toBe(1);
  await connectors.removeConnector('linear');
  answer(new VerdalError('connector-connect-cancelled'));
  await added;
  expect(listed()).toEqual([]);
});

test('an address is added once, under its host when it has no name', async () => {
  const { connectors, listed, app, argumentsOf } = await openWindow();
  const address = 'https://tools.example.org/mcp';
  const item = { key: 'codex:x', source: 'codex', name: ' ', kind: 'url', url: address } as const;
  await connectors.importConnector(item);
  await connectors.importConnector(item);
  expect(app.store.get().settings.connectors).toMatchObject([{ name: 'tools.example.org' }]);
  await expect(connectors.addCustomConnector('http://tools.example.org', '')).rejects.toThrow(
    'connector-url-unsupported',
  );
  const [added] = app.store.get().settings.connectors;
  await connectors.removeConnector(added?.id ?? '');
  expect(listed()).toEqual([]);
  expect(argumentsOf('settings.disconnectConnector')).toEqual([]);
});

test('an imported server that doesn’t start is listed as such', async () => {
  const { connectors, listed } = await openWindow({
    'settings.importConnector': new VerdalError('connector-command-failed'),
  });
  const imported = connectors.importConnector({
    key: 'claude-code:notes',
    source: 'claude-code',
    name: 'notes',
    kind: 'hosted',
    hosted: 'command',
    connectorId: 'imported_1',
  });
  await expect(imported).rejects.toThrow('connector-command-failed');
  expect(listed()).toEqual(['imported_1 error']);
});
