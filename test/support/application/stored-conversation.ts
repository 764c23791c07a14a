/** Long chats that lie in a profile before the application starts. */
import type { MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { Store } from '../../../src/main/services/store/store.ts';
import { answer, chat, question } from '../records/chat-records.ts';
import { step, thought, words } from '../records/message-parts.ts';

const SETTINGS = { ...DEFAULT_TASK_SETTINGS, modelId: 'openai/stand-in-large' };

/** Each chat is called by its title, and has so many messages. */
export function storeConversations(
  dataDir: string,
  lengths: Readonly<Record<string, number>>,
): void {
  const store = new Store(dataDir);
  store.atomic(() => {
    for (const [title, length] of Object.entries(lengths)) {
      const id = `chat-${length}`;
      store.putChat(
        chat(id, { title, settings: SETTINGS, status: 'done', updatedAt: Date.now() }),
        null,
      );
      store.replaceMessages(
        id,
        Array.from({ length }, (_, index) => messageAt(index)),
      );
    }
  });
  store.close();
}

/** Answers are of different lengths, with steps, lists and code, as real ones are. */
function messageAt(index: number): MessageRecord {
  const id = `m${index}`;
  if (index % 2 === 0)
    return question(id, `Question ${index}: what has changed since then?`, index);
  const paragraph =
    'The **second** quarter was better than the first, as `march.csv` shows. '.repeat(3);
  const blocks = [
    paragraph,
    '- One customer paid twice\n- Another has until Friday',
    '```sh\nwc -l march.csv\n```',
    '| Month | Revenue |\n|---|---|\n| March | 182,400 |',
  ];
  const parts = [
    thought(`${id}-thought`),
    step(`${id}-read`, { kind: 'read', details: { output: paragraph } }),
    step(`${id}-count`, { details: { command: 'wc -l march.csv', output: '42' } }),
    words(`${id}-words`, [...blocks.slice(0, index % 5), `Answer ${index}.`].join('\n\n')),
  ];
  const usage = { inputTokens: 1200, outputTokens: 340, cost: 0.12, pending: false };
  return { ...answer(id, ''), createdAt: index, modelId: SETTINGS.modelId, parts, usage };
}
