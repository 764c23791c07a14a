/**
 * The window of a user with a second computer, over two scripted main processes. The other one speaks
 * another language, and wants a code for some calls.
 */

import { peerPortsFactory } from '../../../src/application/computers/peer-apps.ts';
import { activeState, device, peerView } from '../../../src/application/computers/peers.fixture.ts';
import { VerdalError } from '../../../src/domain/ports/port-errors.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { SIGNED_IN, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { AppRoot } from '../../frame/app-root.tsx';
import '../../tokens.css';
import '../../base.css';

const THERE: Readonly<Record<string, unknown>> = {
  'auth.state': SIGNED_IN,
  'balance.snapshot': { balance: null, router: { kind: 'online' }, fetchedAt: 1 },
  'sandbox.state': { kind: 'idle' },
  'settings.load': { language: 'ru', theme: 'dark', sidebarCollapsed: true },
  'agent.listChats': [chat('Over there')],
  'agent.messages': [],
  'catalog.list': [],
};

const desk = device('desk');
const scripted = await startScriptedWindow({
  'settings.load': { language: 'en', theme: 'light' },
  'agent.listChats': [chat('Right here')],
  'remoteControl.state': activeState(desk),
  'remoteControl.outcomes': [],
  'remoteControl.open': (id: string) => peerView(id),
  'remoteControl.portEvents': undefined,
  'remoteControl.portCall': (_: string, method: string, __: unknown, code?: string) => {
    if (method !== 'agent.archive') return THERE[method] ?? new VerdalError('unknown-port-method');
    if (code === undefined) return new VerdalError('approval-code-required');
    return code === '123456' ? undefined : new VerdalError('approval-code-invalid');
  },
});
const { app } = scripted;
Object.assign(window, { app, scripted });
const peerPorts = peerPortsFactory(app.ports.remoteControl, {});
draw(
  <AppProvider value={{ app, peerPorts }}>
    <AppRoot />
  </AppProvider>,
);
