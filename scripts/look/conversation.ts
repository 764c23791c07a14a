/** A chat that holds every kind of part, made by the real engine: done, failed, running and waiting. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { type ModelAnswer, type ModelStep, taskScript } from '../../stand-ins/router/script.ts';
import { CONVERSATION_WORDS, type ConversationWords } from './conversation-words.ts';
import type { Stage } from './stage.ts';

const CHAT_ID = `chat_req_${'0a'.repeat(16)}`;
const INVOICES = 'customer,invoice,amount\nAlder,103,96000\nBirch,104,86400\nBirch,104,86400\n';
const TOTAL = "sort -u march.csv | awk -F, '{ sum += $3 } END { print sum }'";
const CHART = `<div style="display:grid;grid-template-columns:auto 1fr;gap:8px 12px;align-items:center">
Alder <div style="height:16px;width:90%;background:var(--info)"></div>
Birch <div style="height:16px;width:81%;background:var(--info)"></div></div>`;

/** Every kind of part, from the first request to one that waits. */
export async function holdWholeConversation(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const words = await finishFirstTask(stage);
  await app.call('agent.send', CHAT_ID, words.second, []);
  await app.see(t('chat.errorTitle'));
  await app.call('agent.send', CHAT_ID, words.third, []);
  await app.see(t('chat.permission.title'));
}

/** The first task as a summary, with one kind of its steps open. */
export async function summariseConversation(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await finishFirstTask(stage);
  const saved = (await app.call('settings.load')) ?? {};
  await app.call('settings.save', { ...saved, stepDetails: 'summary' }, saved);
  await app.click(t('output.group.write', { count: 2 }));
}

/** The first task with all its steps unfolded. */
export async function unfoldConversation(stage: Stage): Promise<void> {
  const folded = '.step-line-head[aria-expanded="false"]';
  await finishFirstTask(stage);
  while (await stage.app.shows({ css: folded })) {
    await stage.app.evaluate(`document.querySelector('${folded}').click()`);
  }
}

/** The agent in the middle of a run of steps. */
export async function beginConversation(stage: Stage): Promise<void> {
  await startChat(stage, (words, folder) => [
    [{ think: words.thought }, { say: words.intro }, plan(words, 1)],
    [read(folder), shell(`sleep 100; ${TOTAL}`)],
  ]);
  await stage.app.see(stage.t('output.progress', { done: 1, total: 2 }));
}

async function finishFirstTask(stage: Stage): Promise<ConversationWords> {
  const { app, t } = stage;
  const words = await startChat(stage, wholeScript);
  await app.click(new RegExp(`^${words.question.options[0]?.label}`));
  await app.see(words.recap);
  await app.gone(t('chat.working'));
  return words;
}

async function startChat(
  { app, profile, t }: Stage,
  script: (words: ConversationWords, folder: string) => readonly ModelAnswer[],
): Promise<ConversationWords> {
  const words = CONVERSATION_WORDS[t.language];
  const settings: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    permissionRules: [{ tool: 'bash', pattern: 'tar *', action: 'ask' }],
  };
  await app.call('sandbox.confirmHostAccess', `create:${CHAT_ID}`);
  await app.call('agent.createChat', settings, CHAT_ID);
  const folder = String(await app.call('files.workFolderPath', CHAT_ID));
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'march.csv'), INVOICES);
  profile.router.setScript(taskScript(script(words, folder)));
  await app.call('agent.rename', CHAT_ID, words.title);
  await app.call('agent.send', CHAT_ID, words.task, []);
  await app.click(words.title);
  return words;
}

function wholeScript(words: ConversationWords, folder: string): readonly ModelAnswer[] {
  const report = join(folder, 'report.md');
  const table = `${words.columns}\n|---|---|---|\n| Alder | 103 | 96 000 ₽ |\n| Birch | 104 | 86 400 ₽ |`;
  const answer = [
    `## ${words.heading}`,
    words.result,
    table,
    words.check,
    `\`\`\`sh\n${TOTAL}\n\`\`\``,
  ];
  const replies = words.replies.map(label => ({ kind: 'reply', label }));
  const edit = {
    filePath: join(folder, 'march.csv'),
    oldString: '86400\nBirch,104,86400',
    newString: '86400',
  };
  return [
    [{ think: words.thought }, { say: words.intro }, plan(words, 0)],
    [{ call: 'host_ui_chapter', with: words.chapter }],
    [read(folder), { call: 'grep', with: { pattern: '104', path: folder } }, shell(TOTAL)],
    [{ call: 'read', with: { filePath: join(folder, 'february.csv') } }],
    [{ call: 'question', with: { questions: [words.question] } }],
    [{ call: 'edit', with: edit }],
    [{ call: 'write', with: { filePath: report, content: `# ${words.heading}\n\n${table}\n` } }],
    [plan(words, 3)],
    [
      { say: answer.join('\n\n') },
      { call: 'host_ui_widget', with: { title: words.chart, html: CHART } },
    ],
    [{ call: 'host_ui_send_file', with: { path: report, caption: words.caption } }],
    [{ call: 'host_ui_show', with: { pane: 'files', path: join(folder, 'march.csv'), line: 3 } }],
    [{ call: 'host_ui_propose_task', with: words.proposal }],
    [{ call: 'host_ui_recap', with: { recap: words.recap, ask: words.ask, actions: replies } }],
    [],

    [{ say: words.sending }, shell('cat contacts.txt')],
    [{ refuse: 402, message: 'Insufficient credits' }],

    [
      { say: words.packing },
      shell(`sleep 100; ${TOTAL}`),
      shell('tar czf march.tgz march.csv report.md'),
    ],
  ];
}

function plan({ steps }: ConversationWords, done: number): ModelStep {
  const todos = steps.map((content, index) => ({
    content,
    priority: 'medium',
    status: index < done ? 'completed' : index === done ? 'in_progress' : 'pending',
  }));
  return { call: 'todowrite', with: { todos } };
}

function read(folder: string): ModelStep {
  return { call: 'read', with: { filePath: join(folder, 'march.csv') } };
}

function shell(command: string): ModelStep {
  return { call: 'bash', with: { command } };
}
