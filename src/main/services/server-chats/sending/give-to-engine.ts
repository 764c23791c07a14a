import { hash, randomBytes } from 'node:crypto';
import type { ServerChatContext } from '../agent-authority.ts';
import { replyTo } from '../engine-answers.ts';
import type { Delivery, ServerPromptPart } from '../journal-records.ts';
import type { EngineModelName, PromptOptions } from '../prompt/prompt-options.ts';

const MESSAGE_ID_BYTES = 12;
const REQUEST_TIMEOUT = 408;

/** What is known of a message after it was given away. */
export type Outcome = 'accepted' | 'refused' | 'unknown';

export interface EngineMessage {
  readonly messageId: string;
  readonly parts: readonly ServerPromptPart[];
  readonly model: EngineModelName;
  readonly options: PromptOptions;
}

/** By which the engine's history shows the message: it is chosen before anything is sent. */
export function newMessageId(): string {
  return `msg_${randomBytes(MESSAGE_ID_BYTES).toString('hex')}`;
}

/** To be saved before the message is given away: from then on it is never given again. */
export function newDelivery(messageId: string, parts: readonly ServerPromptPart[]): Delivery {
  const digest = hash('sha256', JSON.stringify(parts));
  return { messageId, digest, createdAt: Date.now(), state: 'intent' };
}

/**
 * Must never be repeated: to a message that it has, an engine adds the same parts once more. What the
 * agent may do stands in the session; told with a message, its tools would lift those rules.
 */
export async function giveToEngine(
  { binding, client }: ServerChatContext,
  { messageId, parts, model, options }: EngineMessage,
): Promise<Outcome> {
  const { agent, variant, system } = options;
  const { error, response } = await replyTo(
    client.v2.session.promptAsync({
      sessionID: binding.sessionId,
      directory: binding.directory,
      messageID: messageId,
      model,
      agent,
      ...(variant !== undefined && { variant }),
      system,
      parts: [...parts],
    }),
  );
  if (error === undefined) return 'accepted';
  const status = response?.status ?? 0;
  return status >= 400 && status < 500 && status !== REQUEST_TIMEOUT ? 'refused' : 'unknown';
}
