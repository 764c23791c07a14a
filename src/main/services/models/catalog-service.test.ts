import { expect, onTestFinished, test, vi } from 'vitest';
import {
  type StandInRouterOptions,
  startStandInRouter,
} from '../../../../stand-ins/router/start.ts';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { RouterClient } from '../router/router-client.ts';
import { CatalogService } from './catalog-service.ts';

const model = (id: string, fields = {}) => ({ id, pricing: {}, ...fields });
const SPEECH = model('speech', { kind: 'transcription' });

async function signedIn(options: StandInRouterOptions = {}) {
  const requests: string[] = [];
  const onRequest = ({ path }: { readonly path: string }) => void requests.push(path);
  const router = await startStandInRouter({ ...options, onRequest });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { store } = openedStore();
  const account = { key: router.issueKey().key as string | undefined };
  const onUnauthenticated = vi.fn(async () => {});
  const lines: string[] = [];
  const open = () =>
    new CatalogService({
      store,
      client: () => new RouterClient({ baseUrl: router.url }),
      key: () => account.key,
      onUnauthenticated,
      log: line => lines.push(line),
    });
  const catalog = open();
  const ids = () => catalog.list().map(({ id, available }) => (available ? id : `(${id})`));
  return {
    router,
    store,
    account,
    onUnauthenticated,
    lines,
    open,
    catalog,
    ids,
    requests,
  };
}

test('keeps the models for the next start, and asks for them only now and then', async () => {
  const { catalog, open, requests, ids } = await signedIn({ models: [model('a'), SPEECH] });
  const heard: unknown[] = [];
  catalog.subscribe(models => heard.push(models));
  await Promise.all([catalog.refresh(), catalog.refresh(true)]);
  await catalog.refresh();
  expect(requests).toHaveLength(1);
  expect(ids()).toEqual(['a']);
  expect(heard).toEqual([catalog.list()]);
  const next = open();
  expect(next.list()).toEqual(catalog.list());
  expect(next.transcriptionModels().map(({ id }) => id)).toEqual(['speech']);
});

test('a vanished model stays, marked, for as long as something names it', async () => {
  const names = ['task', 'favourite', 'agent', 'chat', 'nobody'];
  const models = names.map(id => model(id, { is_default: id === 'task' }));
  const { router, store, catalog, ids } = await signedIn({ models });
  store.setSetting('settings', {
    defaultTask: { modelId: 'task' },
    favouriteModels: ['favourite'],
    agents: [{ modelId: 'agent' }],
  });
  const { settings } = chat('1');
  store.putChat(chat('1', { settings: { ...settings, modelId: 'chat' }, deletedAt: 5 }), null);
  await catalog.refresh();
  router.setModels([model('new')]);
  await catalog.refresh(true);
  expect(ids()).toEqual(['new', '(task)', '(favourite)', '(agent)', '(chat)']);
  expect(catalog.list()[1]).not.toHaveProperty('default');
  store.setSetting('settings', {});
  await catalog.refresh(true);
  expect(ids()).toEqual(['new', '(chat)']);
});

test('answers that come too late change nothing', async () => {
  const { router, store, account, catalog, ids } = await signedIn({ models: [model('a')] });
  const before = async (change: () => void) => {
    router.cause({ delay: 100 });
    const late = catalog.refresh(true);
    change();
    await late;
  };
  await before(() => catalog.clear());
  expect(ids()).toEqual([]);

  // Who signs in next is served at once, with their own models.
  await before(() => {
    account.key = router.issueKey().key;
    void catalog.refresh(true);
  });
  await expect.poll(ids).toEqual(['a']);

  router.setModels([model('b')]);
  await before(() => {
    account.key = undefined;
  });
  expect(ids()).toEqual(['b']);

  account.key = router.issueKey().key;
  router.setModels([model('c')]);
  await before(() => catalog.dispose());
  expect(store.getSetting('catalog', null)).toMatchObject([{ id: 'b' }]);
});

test('a refused key ends the sign-in, other failures are only logged', async () => {
  const { router, catalog, onUnauthenticated, lines, ids } = await signedIn({
    models: [model('a')],
  });
  await catalog.refresh();
  router.cause({ status: 500, message: 'Out of order' });
  await catalog.refresh(true);
  expect(lines).toEqual(['catalog refresh failed: Out of order']);
  expect(onUnauthenticated).not.toHaveBeenCalled();
  router.revokeKeys();
  await catalog.refresh(true);
  expect(onUnauthenticated).toHaveBeenCalledOnce();
  expect(ids()).toEqual(['a']);
});
