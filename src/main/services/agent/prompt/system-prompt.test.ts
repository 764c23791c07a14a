import { expect, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import type { ToolkitState } from '../../documents/document-kit.ts';
import type { AgentMemory, DocumentsKit } from '../agent-options.ts';
import { READER } from './fixtures/own-agents.ts';
import { type AgentChanges, preparedAgent } from './fixtures/prepared-agent.ts';

const SECTIONS = {
  documents: 'Документы (Word',
  subagents: 'Субагенты (инструмент task) включены.',
  browser: 'Браузер и показ результата:',
  computerUse: 'Управление компьютером пользователя (host_*):',
  servers: 'Dev-серверы (превью приложений):',
  terminal: 'Терминал пользователя:',
  calls: 'Звонки пользователя',
  schedules: 'Запланированные задачи',
};

test.each<[string, string | undefined, readonly string[]]>([
  ['the usual agent', undefined, Object.keys(SECTIONS)],
  ['one that only plans', PLAN_AGENT, ['documents', 'browser']],
  ['one that changes nothing', 'custom-reader', ['documents', 'browser', 'computerUse']],
])('%s hears only of what it may use', async (_, agent, expected) => {
  const { promptFor } = agentWith({
    agents: () => [READER],
    documents: kit({ kind: 'absent' }),
    calls: async () => true,
    schedules: true,
  });
  const text = await promptFor(agent === undefined ? {} : { agent });
  const found = Object.entries(SECTIONS).filter(([, start]) => text.includes(`\n\n${start}`));
  expect(found.map(([name]) => name)).toEqual(expected);
});

test('no sentence names a tool that is switched off or does not exist', async () => {
  const off = { computerUse: false, documents: false, servers: false, terminal: false };
  const nothing = await agentWith({ hasBrowser: false }).promptFor({
    tools: { ...DEFAULT_TASK_SETTINGS.tools, ...off },
  });
  expect(nothing).not.toMatch(/host_|docs_|browser_|tarn-/);
  expect(nothing).toContain(
    'браузер выключен, управление компьютером выключено, инструменты документов выключены.',
  );
  const { promptFor } = agentWith();
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, browser: false, computerUse: false };
  for (const isolation of ['none', 'process'] as const) {
    const text = await promptFor({ tools, isolation });
    expect(text).toContain('host_server_start');
    expect(text).not.toMatch(/host_browser|host_preview|браузером/);
  }
});

test('a project’s notes are shown only while the task may use its folder', async () => {
  const memory: AgentMemory = {
    directory: project => `/memory${project ?? ''}`,
    prepare: async () => {},
    index: async project => (project ?? 'all').padEnd(5000, '.'),
    instructions: async () => ' Be brief\n',
  };
  const { promptFor } = agentWith({ memory });
  const folders = [{ path: '/project', mode: 'ro' }] as const;
  const granted = await promptFor({ folders }, { folder: '/project' });
  expect(granted).toMatch(/^Глобальные инструкции пользователя .*:\nBe brief\n\n/);
  expect(granted).toContain(
    `Память текущего проекта: /memory/project\nИндекс: /memory/project/_index.md\n${'/project'.padEnd(4000, '.')}\n\n`,
  );
  expect(granted).toMatch(/Доступные папки:\n- \/project \(только чтение\) ← \/project$/);
  const revoked = await promptFor({}, { folder: '/project' });
  expect(revoked).toContain('Глобальная память пользователя: /memory\n');
  expect(revoked).not.toContain('/project');
});

test('a fork learns where the files of its history are', async () => {
  const { promptFor, context, workRoot } = agentWith();
  const { store } = context.options;
  store.putChat(chat('source', { title: `«Отчёт»\n${'о'.repeat(200)}` }), null);
  const skipped = Array.from({ length: 53 }, (_, index) => `cache${index}`);
  store.putChat(chat('chat', { forkedFrom: { chatId: 'source', skipped } }), null);
  // The given chat was read before the fork was made.
  const text = await promptFor();
  expect(text).toContain(`Этот чат — форк чата «"Отчёт" ${'о'.repeat(111)}…».`);
  expect(text).toContain(`лежало в ${workRoot}/source, теперь лежит в /directory.`);
  expect(text).toContain('cache49 и ещё 3.');
});

test.each<[string, ToolkitState, string | null]>([
  ['are being prepared', { kind: 'preparing', step: 'uv' }, 'ещё готовятся'],
  ['failed', { kind: 'error', message: 'e'.repeat(300) }, `(${'e'.repeat(200)})`],
  ['lack an office program', ready(null), 'не найден LibreOffice'],
  ['are complete', ready('/usr/bin/soffice'), null],
])('the agent is told when the tools for documents %s', async (_, state, expected) => {
  const { promptFor, env } = agentWith({ documents: kit(state) });
  env.mcpByDirectory.set('', new Map([['docs', { type: 'local', command: [], enabled: true }]]));
  const sections = (await promptFor()).split('\n\n');
  const note = sections[sections.findIndex(text => text.startsWith(SECTIONS.documents)) + 1];
  if (expected === null) expect(note).toContain(SECTIONS.subagents);
  else expect(note).toContain(expected);
});

function agentWith(changes: AgentChanges = {}) {
  const agent = preparedAgent(temporaryFolder(), openedStore().store, changes);
  const promptFor = (settings: Partial<TaskSettings> = {}, fields = {}) => {
    const task = chat('chat', { ...fields, settings: { ...DEFAULT_TASK_SETTINGS, ...settings } });
    return agent.prompt.systemPromptFor(task, '/directory');
  };
  return { ...agent, promptFor };
}

function ready(soffice: string | null): ToolkitState {
  return { kind: 'ready', kit: { id: '', python: '', binDir: '', soffice } };
}

function kit(state: ToolkitState): DocumentsKit {
  return {
    binDir: '',
    current: () => (state.kind === 'ready' ? state.kit : null),
    status: () => state,
    subscribe: () => () => {},
    prepareRoot: async () => {},
    ensure: () => Promise.reject(new Error('no kit')),
    skillFiles: async () => [],
  };
}
