import { expect, test } from 'vitest';
import { routerLink, server } from '../../../test/support/records/server.ts';
import {
  type Answers,
  SIGNED_IN,
  startScriptedWindow,
} from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';

const enrolled = (id: string) => ({
  id,
  name: id,
  address: `https://${id}.test/`,
  certificateSha256: 'a'.repeat(64),
  keyId: id,
  ready: true,
});
const linked = (id: string) =>
  server({ id, address: `https://${id}.test`, router: routerLink('linked') });

async function watchAccount(answers: Answers = {}) {
  const window = await startScriptedWindow({
    'remote.list': [linked('old')],
    'remote.accountServers': [enrolled('old'), enrolled('left')],
    'remote.importAccountServer': (id: string) => linked(id),
    ...answers,
  });
  const { app, events } = window;
  const states: unknown[] = [];
  let done = 0;
  const watch = app.servers.enrollmentDiscovery(app.store).watch(
    state => states.push(state),
    () => done++,
  );
  const idle = { busy: false, error: null, importing: null };
  await expect.poll(() => states.length).toBeGreaterThan(1);
  return {
    ...window,
    watch,
    idle,
    states,
    imports: () => window.argumentsOf('remote.importAccountServer').flat(),
    done: () => done,
    signIn: (email: string) =>
      events.emit({ port: 'auth', state: { ...SIGNED_IN, user: { name: email, email } } }),
  };
}

test('adds only a server that joined the account since, and ends with it', async () => {
  const found = await watchAccount();
  expect(found.imports()).toEqual([]);
  found.answers['remote.accountServers'] = [enrolled('old'), enrolled('left'), enrolled('new')];
  await found.watch.refresh();
  expect(found.imports()).toEqual(['new']);
  expect(found.done()).toBe(1);
  found.signIn('other@example.test');
  await found.watch.refresh();
  expect(found.states.at(-1)).toEqual(found.idle);
  expect(found.done()).toBe(1);
});

test('ends as well when something else adds the server', async () => {
  const found = await watchAccount();
  found.events.emit({ port: 'remote', connections: [linked('old'), server({ id: 'new' })] });
  expect(found.done()).toBe(0);
  found.events.emit({ port: 'remote', connections: [linked('old'), linked('new')] });
  expect(found.done()).toBe(1);
});

test('tries the other servers after one that fails, and tells the first failure', async () => {
  const found = await watchAccount({
    'remote.importAccountServer': (id: string) =>
      id === 'b' ? server({ id }) : new VerdalError('remote-enrollment-expired'),
  });
  found.answers['remote.accountServers'] = [enrolled('a'), enrolled('b')];
  await found.watch.refresh();
  expect(found.imports()).toEqual(['a', 'b']);
  expect(found.states.at(-1)).toEqual({ ...found.idle, error: 'expired' });
});

test('asks no more by itself once the account has to be signed in to again', async () => {
  const found = await watchAccount();
  found.answers['remote.accountServers'] = new VerdalError('remote-enrollment-sign-in-required');
  await found.watch.poll();
  expect(found.states.at(-1)).toEqual({ ...found.idle, error: 'signIn' });
  const asked = found.argumentsOf('remote.accountServers').length;
  await found.watch.poll();
  expect(found.argumentsOf('remote.accountServers')).toHaveLength(asked);
  found.answers['remote.accountServers'] = [];
  await found.watch.refresh();
  expect(found.states.at(-1)).toEqual(found.idle);
});

test('leaves a server alone whose account signs out, and starts afresh with the next one', async () => {
  const found = await watchAccount();
  found.answers['remote.accountServers'] = [enrolled('new')];
  const answer = found.hold('remote.importAccountServer');
  const looking = found.watch.refresh();
  await expect.poll(found.imports).toEqual(['new']);
  found.signIn('other@example.test');
  answer(linked('new'));
  await looking;
  await expect.poll(() => found.states.at(-1)).toEqual(found.idle);
  expect(found.done()).toBe(0);
  expect(found.imports()).toEqual(['new']);
});
