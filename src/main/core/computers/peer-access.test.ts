import { expect, test } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import type { AgentProfile } from '../../../domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { peerAccess } from './peer-access.ts';

const agent = (id: string, more: Partial<AgentProfile> = {}): AgentProfile => ({
  id,
  name: id,
  description: '',
  prompt: '',
  modelId: null,
  use: 'primary',
  canEdit: true,
  ...more,
});
const permissionRules = [{ tool: 'bash', pattern: '*', action: 'allow' } as const];
const bold = agent('bold', { permissionRules });
const shy = agent('shy');
const doneBy = (id: string) => ['chat', { ...DEFAULT_TASK_SETTINGS, agent: `custom-${id}` }];

test.each([
  ['an agent with rules of its own', 'agent.updateSettings', doneBy('bold'), true],
  ['an agent without any', 'agent.updateSettings', doneBy('shy'), false],
  [
    'other words for an agent',
    'settings.save',
    [{ agents: [{ ...bold, prompt: 'Go' }, shy] }],
    false,
  ],
  [
    'the rules of one agent for another',
    'settings.save',
    [{ agents: [agent('bold'), { ...shy, permissionRules }] }],
    true,
  ],
])('%s: whether that lets a task do more', (_, method, args, widens) => {
  const { store } = openedStore();
  store.putChat(chat('chat'), null);
  const { widensAccess } = peerAccess({ store, settings: { doc: { agents: [bold, shy] } } });
  expect(widensAccess(method, args)).toBe(widens);
});

test.each([
  ['none', false],
  ['process', true],
] as const)(
  'a task without isolation is more than new ones get with "%s": %s',
  (isolation, widens) => {
    const { store } = openedStore();
    const doc = { defaultTask: { ...DEFAULT_TASK_SETTINGS, isolation } };
    const { widensAccess } = peerAccess({ store, settings: { doc } });
    const task = { ...DEFAULT_TASK_SETTINGS, isolation: 'none' };
    expect(widensAccess('sandbox.confirmHostAccess', ['create:chat'])).toBe(widens);
    expect(widensAccess('agent.startChat', [task, 'Do it', [], 'request'])).toBe(widens);
  },
);
