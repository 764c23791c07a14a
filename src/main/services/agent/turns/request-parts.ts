/** What a request tells the engine, in the order in which the agent reads it. */
import {
  agentMentionParts,
  agentMentionsAllowed,
} from '../../../../domain/agent/agent-mentions.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { customAgent } from '../chats/chat-agent.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { PromptAttachment } from '../prompt/prompt-parts.ts';
import type { TurnServices } from './turn-services.ts';

export interface ChatRequest {
  readonly text: string;
  readonly attachments: readonly PromptAttachment[];
  /** Of the application itself: the feed doesn't show it as the user's. */
  readonly internal: boolean;
}

export interface RequestPlace {
  readonly env: RunningEnvironment;
  readonly chat: ChatRecord;
  readonly directory: string;
}

export async function requestParts(
  { context, prompt }: TurnServices,
  { env, chat, directory }: RequestPlace,
  { text, attachments, internal }: ChatRequest,
) {
  const { modelID } = prompt.promptSettings(chat).model;
  const model = context.options.models().find(({ id }) => id === modelID);
  if (!model) throw new Error('model unavailable');
  const mentions = internal ? [] : agentMentionParts(text, context.options.agents());
  if (!agentMentionsAllowed(mentions, chat.settings, customAgent(context, chat.settings)))
    throw new Error('subagent-mentions-disabled');
  const files = await prompt.attachmentParts(env.driver, directory, attachments, model);
  return [
    { type: 'text' as const, text, ...(internal && { synthetic: true }) },
    ...mentions,
    ...files.images,
    ...(files.note ? [files.note] : []),
  ];
}
