/** Asks the chat's own model for a title, with as little thinking as it offers. */

import type { RouterModel } from '../../../domain/account/router-records.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { titleReasoningFor } from '../../../domain/chats/chat-title-prompt.ts';
import { decisionModel } from '../../../domain/decisions/decision-model.ts';
import type { RouterClient } from '../router/router-client.ts';

const TITLE_OUTPUT_TOKENS = 4000;
const TITLE_TIMEOUT_MS = 60_000;

export interface TitleAccount {
  /** Undefined while nobody is signed in. */
  readonly key: () => string | undefined;
  readonly client: () => Pick<RouterClient, 'complete'>;
}

/** Makes the `complete` of `ChatTitles`. */
export function titleCompletion(
  account: TitleAccount,
  models: () => readonly RouterModel[],
): (chat: ChatRecord, system: string, user: string) => Promise<string> {
  return async ({ settings }, system, user) => {
    const key = account.key();
    if (key === undefined) throw new Error('signed out');
    const { modelId } = decisionModel({ modelId: null }, settings, models());
    return account
      .client()
      .complete(
        key,
        modelId,
        system,
        user,
        TITLE_OUTPUT_TOKENS,
        TITLE_TIMEOUT_MS,
        titleReasoningFor(models().find(({ id }) => id === modelId)),
      );
  };
}
