import type { TurnUsage } from '../../../../domain/chats/chat-records.ts';
import type { EngineAssistantMessage } from '../engine-records.ts';

/** What the engine counted for the answers. */
export function sdkTokenTotals(
  answers: readonly Pick<EngineAssistantMessage, 'tokens'>[],
): Pick<TurnUsage, 'inputTokens' | 'outputTokens'> {
  let [inputTokens, outputTokens] = [0, 0];
  for (const { tokens } of answers) {
    inputTokens += tokens.input + tokens.cache.read;
    outputTokens += tokens.output + tokens.reasoning;
  }
  return { inputTokens, outputTokens };
}
