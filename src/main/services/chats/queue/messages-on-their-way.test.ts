import { expect, test } from 'vitest';
import { chat, question } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { MessagesOnTheirWay, withMessagesOnTheirWay } from './messages-on-their-way.ts';

test.each([
  ['goes when the chat shows the message', 'chat', 0, undefined],
  ['stays when the chat shows the same words from before', 'chat', 60_000, [{ text: 'Go on' }]],
  ['stays when another chat shows the same words', 'other', 0, [{ text: 'Go on' }]],
])('the copy of a message that was taken %s', async (_, chatId, age, waiting) => {
  const { store } = openedStore();
  store.putChat(chat('chat'), null);
  const onTheirWay = new MessagesOnTheirWay(store);
  const content = { text: 'Go on', attachments: [], payload: [] };
  await onTheirWay.keepUntilShown('chat', content, async () => true);
  onTheirWay.shown(chatId, [question('echo', 'Go on', Date.now() - age)]);
  const queue = withMessagesOnTheirWay(store, new Map()).get('chat');
  expect({ waiting: queue?.items }).toMatchObject({ waiting });
});
