/** Asks the chat's own model for a title, with as little thinking as it offers. */
import type { ChatRecord } from '../../../domain/chat-records.ts';
import type { RouterModel } from '../../../domain/router-records.ts';
import type { RouterClient } from '../router/router-client.ts';

export interface TitleAccount {
  /** Undefined while nobody is signed in. */
  readonly key: () => string | undefined;
  readonly client: () => Pick<RouterClient, 'complete'>;
}

/** Makes the `complete` of `ChatTitles`. */
export function titleCompletion(
  _account: TitleAccount,
  _models: () => readonly RouterModel[],
): (chat: ChatRecord, system: string, user: string) => Promise<string> {
  throw new Error('not built yet');
}
