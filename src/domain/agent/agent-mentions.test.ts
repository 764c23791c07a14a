import { expect, test } from 'vitest';
import { agentProfile } from '../../../test/support/agent/agent-profile.ts';
import type { AgentProfile } from '../settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../tasks/task-settings.ts';
import { agentMentionNames, agentMentionParts, agentMentionsAllowed } from './agent-mentions.ts';

test('every agent that can be delegated to has a name of its own that can be typed', () => {
  const agents = [
    agentProfile('1', 'Explore'),
    agentProfile('2', 'Reviewer'),
    agentProfile('3', 'reviewer'),
    agentProfile('4', 'Me@"home"'),
    agentProfile('5', ' '),
    agentProfile('6', 'Chief', { use: 'primary' }),
  ];
  const names = agentMentionNames(agents).map(({ name, key }) => [name, key]);
  expect(names).toEqual([
    ['general', 'general'],
    ['explore', 'explore'],
    ['Explore-1', 'custom-1'],
    ['Reviewer-2', 'custom-2'],
    ['reviewer-3', 'custom-3'],
    ['Me__home_', 'custom-4'],
    ['5', 'custom-5'],
  ]);
});

test.each([
  ['Ask @Explore now', [['explore', '@Explore', 4]]],
  [
    '@"code reviewer", then @general',
    [
      ['custom-1', '@"code reviewer"', 0],
      ['general', '@general', 23],
    ],
  ],
  ['mail me@explore or @nobody or @explore, please', []],
  ['@explore '.repeat(17), Array.from({ length: 16 }, (_, at) => ['explore', '@explore', at * 9])],
])('finds the agents named in %j', (text, found) => {
  const parts = agentMentionParts(text, [agentProfile('1', 'Code reviewer')]);
  expect(parts.map(({ name, source }) => [name, source.value, source.start])).toEqual(found);
  for (const { source } of parts) expect(text.slice(source.start, source.end)).toBe(source.value);
});

const rules = (action: 'allow' | 'deny') => [{ tool: 'task', pattern: 'explore', action }] as const;

test.each<[string, boolean, Partial<TaskSettings>, Partial<AgentProfile>?]>([
  ['a plain task', true, {}],
  ['a task without subagents', false, { subagents: { enabled: false, maxParallel: 4 } }],
  ['an agent that plans', false, { agent: 'verdal-plan' }],
  ['an agent that only reads', false, {}, { canEdit: false }],
  ['an agent without the tool', false, {}, { disabledTools: ['ta*'] }],
  ['a rule against the named agent', false, { permissionRules: rules('deny') }],
  [
    'an agent whose rule the task lifts',
    true,
    { permissionRules: rules('allow') },
    { permissionRules: rules('deny') },
  ],
])('%s: may delegate is %s', (_, allowed, settings, profile) => {
  const parts = agentMentionParts('@explore', []);
  const task = { ...DEFAULT_TASK_SETTINGS, ...settings };
  expect(agentMentionsAllowed(parts, task, profile && agentProfile('1', 'One', profile))).toBe(
    allowed,
  );
});
