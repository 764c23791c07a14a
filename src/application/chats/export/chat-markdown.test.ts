import { expect, test } from 'vitest';
import { answer, permission, question } from '../../../../test/support/records/chat-records.ts';
import { file, step, words } from '../../../../test/support/records/message-parts.ts';
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import type { QuestionPart } from '../../../domain/chats/message-parts.ts';
import { makeTranslator } from '../../texts/translator.ts';
import { chatExportFileName, chatToMarkdown } from './chat-markdown.ts';

const t = makeTranslator('en');
const attachment = { id: 'a', name: 'march.csv', kind: 'file', size: 1 } as const;

function asked(id: string, fields: Partial<QuestionPart>): QuestionPart {
  const item = { header: '', question: `${id}?`, options: [], multiple: true, custom: true };
  return { type: 'question', id, questions: [item], answers: null, askedAt: 0, ...fields };
}

function reply(fields: Partial<Extract<MessageRecord, { role: 'assistant' }>>): MessageRecord {
  return { ...answer('a', ''), parts: [], ...fields };
}

test('a conversation is told in its order, with the steps of the agent folded where they happened', () => {
  const messages: readonly MessageRecord[] = [
    { ...question('q', ' Sum it up \n'), attachments: [attachment] },
    reply({
      parts: [
        words('Looking.'),
        step('Counted', { details: { command: '\nsort `ls`\nwc' } }),
        file('report.md'),
        step('Read <b>', { status: 'error' }),
        permission({ action: 'Delete', detail: 'rm x', decision: 'once', expired: true }),
        { type: 'widget', id: 'w', title: 'Chart', html: '' },
        words('Done.'),
        { type: 'plan', id: 'p', steps: [{ text: 'check', status: 'skipped' }] },
        asked('Which', { answers: [['one', 'two']] }),
        asked('When', { dismissed: true, expired: true }),
      ],
      error: 'too late',
    }),
    { ...question('c', ''), compaction: 'auto' },
    reply({ parts: [words('It was about March.')], summary: true }),
    reply({ parts: [{ type: 'widget', id: 'w', title: 'Chart', html: '' }] }),
  ];
  expect(chatToMarkdown(t, 'The \n sum', messages, 'today')).toBe(`# The sum

_Exported from Tarn Verdal, today_

## You

Sum it up

Attachments: march.csv

## Agent

Looking.

<details><summary>Agent steps: 3</summary>

- Counted: \`\` sort \`ls\` \`\`
- Read \\<b> — Error
- Permission: Delete \`rm x\` — Permission request expired

</details>

Done.

**Plan**

- [-] check

> **Question:** Which?
>
> one, two

> **Question:** When?
>
> unanswered

**Files**

- \`/work/report.md\` — Created

> Error: too late

---

_Conversation compacted — the model goes on from a summary_

---

## Agent

<details><summary>Conversation summary</summary>

It was about March.

</details>
`);
});

test.each([
  ['con', '_con.md'],
  ['???', 'chat.md'],
  ['Plans: a/b', 'Plans a b.md'],
])('a chat called %s is saved as %s', (title, name) => {
  expect(chatExportFileName(title)).toBe(name);
});
