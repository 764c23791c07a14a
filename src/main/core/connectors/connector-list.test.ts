import { expect, test, vi } from 'vitest';
import type { ConnectorEntry } from '../../../domain/settings/settings-document.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import type { LiveSettings } from '../settings/settings-service.ts';
import { ConnectorList } from './connector-list.ts';

const NOTES: ConnectorEntry = {
  id: 'notes',
  catalogId: 'notes',
  name: 'Notes',
  url: 'https://notes.test',
  auth: 'oauth',
  enabled: true,
  status: 'unknown',
};
const IMPORTED: ConnectorEntry = { ...named('imported'), hosted: 'command' };

test('a connector is stored before it is connected, and then with how that went', async () => {
  const { list, doc } = listOf([]);
  const seen: unknown[] = [];
  const connected = await list.connect(NOTES, 'auth-required', async () =>
    seen.push(doc.connectors),
  );
  expect(seen).toEqual([[NOTES]]);
  expect(doc.connectors).toEqual([connected]);
  expect(connected).toEqual({ ...NOTES, status: 'connected' });
  const refused = list.connect(NOTES, 'auth-required', () => Promise.reject(new Error('no')));
  await expect(refused).rejects.toThrow('no');
  expect(doc.connectors).toEqual([{ ...NOTES, status: 'auth-required' }]);
});

test.each([
  ['disconnects it', ({ list }) => list.remove('notes'), []],
  [
    'switches it off',
    ({ save }) => save([{ ...NOTES, enabled: false }]),
    [{ ...NOTES, enabled: false }],
  ],
  [
    'connects it again',
    ({ list }) => list.connect(NOTES, 'error', async () => {}),
    [{ ...NOTES, status: 'connected' }],
  ],
] satisfies readonly (readonly [string, (profile: Profile) => Promise<unknown>, unknown])[])(
  'a connect writes nothing more once the user %s',
  async (_, meanwhile, stored) => {
    const profile = listOf([]);
    const signIn = Promise.withResolvers<void>();
    const reached = Promise.withResolvers<void>();
    const connected = profile.list.connect(NOTES, 'auth-required', () => {
      reached.resolve();
      return signIn.promise;
    });
    connected.catch(() => {});
    await reached.promise;
    await meanwhile(profile);
    signIn.resolve();
    await expect(connected).rejects.toThrow('connector-connect-cancelled');
    expect(profile.doc.connectors).toEqual(stored);
  },
);

test('a save disconnects what it switches off or removes, and forgets only what is gone', async () => {
  const { save, doc, list, disconnect, dropTools } = listOf([NOTES, IMPORTED, named('address')]);
  await save([{ ...IMPORTED, name: 'Other', enabled: false }]);
  expect(doc.connectors).toEqual([{ ...IMPORTED, enabled: false }]);
  expect(disconnect.mock.calls).toEqual([
    ['notes', true],
    ['imported', false],
  ]);
  expect(dropTools.mock.calls.map(([id]) => id).toSorted()).toEqual([
    'address',
    'imported',
    'notes',
  ]);
  const { revision } = list;
  await save([]);
  expect([doc.connectors, list.revision]).toEqual([[{ ...IMPORTED, enabled: false }], revision]);
});

test('a full list takes no new connector, and loses none for it', async () => {
  const full = [IMPORTED, ...Array.from({ length: 127 }, (_, index) => named(`own-${index}`))];
  const { list, save, doc, disconnect } = listOf(full);
  await expect(list.connect(NOTES, 'error', async () => {})).rejects.toThrow('too many connectors');
  await expect(save([...full.slice(1), NOTES])).rejects.toThrow('too many connectors');
  expect([doc.connectors, disconnect.mock.calls]).toEqual([full, []]);
  await expect(list.connect(IMPORTED, 'error', async () => {})).resolves.toBeDefined();
});

type Profile = ReturnType<typeof listOf>;

function listOf(connectors: readonly ConnectorEntry[]) {
  const doc: LiveSettings = { connectors };
  const queue = new SerialQueue<'settings'>();
  const disconnect = vi.fn(async (_id: string, _forget: boolean) => {});
  const dropTools = vi.fn(async (_id: string) => {});
  const settings = {
    doc,
    queued: <T>(action: () => T | PromiseLike<T>) => queue.run('settings', action),
    change: (fields: LiveSettings) => Object.assign(doc, fields),
  };
  const list = new ConnectorList(settings, { disconnect, dropTools });
  return {
    list,
    doc,
    disconnect,
    dropTools,
    async save(saved: readonly ConnectorEntry[]) {
      const afterSave = await settings.queued(() => {
        const step = list.fromSave(saved);
        settings.change({ connectors: step.connectors });
        return step.afterSave;
      });
      await afterSave();
    },
  };
}

function named(id: string): ConnectorEntry {
  return {
    id,
    name: id,
    url: `https://${id}.test`,
    auth: 'none',
    enabled: true,
    status: 'unknown',
  };
}
