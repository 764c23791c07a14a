/** Opens the page of one chat, and plays the main process behind it. */
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { answer, chat, question } from '../records/chat-records.ts';
import { openComponentPage } from './component-page.ts';
import type { Answers } from './scripted-window.ts';

export const CHAT_ID = 'chat';

const fixture = new URL('../../../ui/chats/chat-page.fixture.tsx', import.meta.url);

export async function openChatPage() {
  const opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.waitForFunction('window.show');
  const tell = (event: AgentEvent) => page.evaluate(`host.tell(${JSON.stringify(event)})`);
  return {
    ...opened,
    tell,
    async show(
      messages: readonly MessageRecord[] | null,
      fields: Partial<ChatRecord> = {},
      answers: Answers = {},
    ): Promise<void> {
      const given = [chat(CHAT_ID, fields), messages, answers];
      await page.evaluate(`show(...${JSON.stringify(given)})`);
    },
    update: (message: MessageRecord) => tell({ type: 'message.updated', chatId: CHAT_ID, message }),
    changeChat: (fields: Partial<ChatRecord>) =>
      tell({ type: 'chat.updated', chat: chat(CHAT_ID, fields) }),
    /** The arguments of each call of the method so far. */
    asked: (method: string) => page.evaluate<unknown[][]>(`host.argumentsOf('${method}')`),
  };
}

/** Questions and answers by turns; each says its own number. */
export function conversation(length: number): MessageRecord[] {
  return Array.from({ length }, (_, index) =>
    index % 2 === 0
      ? question(`m${index}`, `Question ${index}`)
      : answer(`m${index}`, `Answer **${index}**`),
  );
}
