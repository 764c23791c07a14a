import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { visibleMessages } from '../../../src/domain/chats/chat-rules.ts';
import { lastContextTokens } from '../../../src/domain/chats/message-history.ts';
import { useStore } from '../../app/app-context.tsx';

/** In tokens. */
export interface ContextFacts {
  /** Null while nobody can tell. */
  readonly used: number | null;
  readonly limit: number | undefined;
}

export function useContextFacts(
  chat: ChatRecord | null,
  model: RouterModel | undefined,
): ContextFacts {
  const used = useStore(({ messages }) => {
    const feed = chat && messages[chat.id];
    return feed ? lastContextTokens(visibleMessages(feed, chat.revertedFrom)) : null;
  });
  return { used, limit: model?.contextLength };
}
