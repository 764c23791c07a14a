/** Walks through what the user has asked in a chat before. */
import { useRef } from 'react';
import type { HistoryStep } from '../../src/application/composer/composer-keys.ts';
import {
  NOTHING_RECALLED,
  promptHistoryStep,
} from '../../src/application/composer/prompt-history.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { visibleMessages } from '../../src/domain/chats/chat-rules.ts';
import { userTextHistory } from '../../src/domain/chats/message-history.ts';
import { useApp } from '../app/app-context.tsx';

/** The walk answers whether it has changed the text. */
export function usePromptHistory(
  chat: ChatRecord | null,
  text: string,
  setText: (text: string) => void,
): (step: HistoryStep) => boolean {
  const { store } = useApp();
  const position = useRef(NOTHING_RECALLED);
  return step => {
    if (!chat) return false;
    // However the field became empty, by sending or by erasing, the walk begins anew.
    if (text === '') position.current = NOTHING_RECALLED;
    // Read at the key and not subscribed to: a streaming answer must not draw the composer.
    const messages = visibleMessages(store.get().messages[chat.id] ?? [], chat.revertedFrom);
    const walked = promptHistoryStep(position.current, step, text, userTextHistory(messages));
    if (!walked) return false;
    position.current = walked.next;
    setText(walked.value);
    return true;
  };
}
