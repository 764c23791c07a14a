/**
 * A window's application over a main process that answers and tells what a test has written down.
 * It needs nothing of Node.js or the test runner: fixtures use it in a page too.
 */

import type { Toast } from '../../../src/application/app/ui-state.ts';
import type { Capabilities } from '../../../src/application/ports/capabilities.ts';
import type { AuthState } from '../../../src/domain/account/auth-state.ts';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import { VerdalError } from '../../../src/domain/ports/port-errors.ts';
import { Emitter } from '../../../src/shared/emitter.ts';
import type { PortEvent } from '../../../src/shared/ipc.ts';
import type { WebTabEvent, WebTabsApi } from '../../../src/shared/web-tabs.ts';
import { windowApplication } from './window-application.ts';

/**
 * By the name of the method: a value, a promise, or a function of the call's arguments. An `Error`
 * makes the call fail.
 */
export type Answers = Readonly<Record<string, unknown>>;

export type ScriptedWindow = Awaited<ReturnType<typeof openScriptedWindow>>;

export const SIGNED_IN: AuthState = {
  kind: 'signed-in',
  routerUrl: 'https://router.test',
  user: { name: 'Ada', email: 'ada@example.test' },
  keyLabel: 'this computer',
};
export const CREDITS = { balance: 5, held: 0, available: 5 };

const BASICS: Answers = {
  'auth.state': SIGNED_IN,
  'balance.snapshot': { balance: CREDITS, router: { kind: 'online' }, fetchedAt: 1 },
  'balance.refresh': { balance: CREDITS, router: { kind: 'online' }, fetchedAt: 1 },
  'sandbox.state': { kind: 'idle' },
  'sandbox.confirmHostAccess': true,
  'settings.load': {},
  'settings.save': undefined,
  'catalog.list': [],
  'agent.listChats': [],
  'agent.messages': [],
  'agent.subagents': [],
  'webTabs.attach': undefined,
  'webTabs.act': undefined,
};

/** Not started yet. Whatever has no answer, the main process doesn't know. */
export async function openScriptedWindow(given: Answers = {}, capabilities?: Capabilities) {
  const events = new Emitter<PortEvent>();
  const calls: (readonly [method: string, args: readonly unknown[]])[] = [];
  /** A test may change them while it runs. */
  const answers: Record<string, unknown> = { ...BASICS, ...given };
  const call = async (method: string, args: readonly unknown[]) => {
    calls.push([method, args]);
    if (!(method in answers)) throw new VerdalError('unknown-port-method');
    const script = answers[method];
    const answer: unknown = await (typeof script === 'function' ? script(...args) : script);
    if (answer instanceof Error) throw answer;
    return answer;
  };
  const webTabEvents = new Emitter<WebTabEvent>();
  const webTabs: WebTabsApi = {
    open: async url => (await call('webTabs.open', [url])) as number,
    attach: (...args) => void call('webTabs.attach', args),
    act: async (...args) => void (await call('webTabs.act', args)),
    onEvent: listener => webTabEvents.subscribe(listener),
  };
  const app = await windowApplication(call, events, capabilities, webTabs);
  const toasts: Toast[] = [];
  app.store.subscribe(() => {
    const { toast } = app.store.get().ui;
    if (toast && toast !== toasts.at(-1)) toasts.push(toast);
  });
  return {
    app,
    answers,
    calls,
    events,
    /** What is told of the user's own pages of the web. */
    webTabEvents,
    /** All so far: each stands on the screen so shortly that a test on a busy machine may miss it. */
    toasts,
    tell: (event: AgentEvent) => events.emit({ port: 'agent', event }),
    /** Of each call of the method so far. */
    argumentsOf: (name: string) => calls.filter(([method]) => method === name).map(([, a]) => a),
    /** Calls of the method wait from now on; the function gives them their answer. */
    hold(method: string): (answer?: unknown) => void {
      const { promise, resolve } = Promise.withResolvers<unknown>();
      answers[method] = promise;
      return resolve;
    },
  };
}

export async function startScriptedWindow(
  answers: Answers = {},
  capabilities?: Capabilities,
): Promise<ScriptedWindow> {
  const window = await openScriptedWindow(answers, capabilities);
  await window.app.start();
  return window;
}
