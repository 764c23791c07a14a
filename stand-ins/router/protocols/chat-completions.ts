import { isRecord } from '../../../src/shared/unknown-values.ts';
import type { ModelMessage } from '../script.ts';
import {
  contentText,
  costOf,
  event,
  type FinishedAnswer,
  inputNames,
  inputOf,
  type Json,
  type Protocol,
  recordsOf,
  textOf,
} from './protocol.ts';

const ROLES: Readonly<Record<string, ModelMessage['role']>> = {
  system: 'system',
  developer: 'system',
  assistant: 'assistant',
  tool: 'tool',
};

export const chatCompletions: Protocol = {
  read: body => ({
    effort: textOf(body.reasoning_effort) || null,
    messages: recordsOf(body.messages).map(message => ({
      role: ROLES[textOf(message.role)] ?? 'user',
      text: contentText(message.content),
      calls: recordsOf(message.tool_calls).map(({ id, function: called }) => {
        const { name, arguments: input } = isRecord(called) ? called : {};
        return { id: textOf(id), name: textOf(name), input: inputOf(input) };
      }),
    })),
    tools: recordsOf(body.tools).map(({ function: tool }) => {
      const { name, parameters } = isRecord(tool) ? tool : {};
      return { name: textOf(name), inputs: inputNames(parameters) };
    }),
  }),

  events({ id, model }) {
    const common = { id, object: 'chat.completion.chunk', created: seconds(), model };
    const chunk = (delta: Json, finish_reason: string | null = null) =>
      event({ ...common, choices: [{ index: 0, delta, finish_reason }] });
    let calls = 0;
    return {
      begin: () => chunk({ role: 'assistant', content: '' }),
      say: content => chunk({ content }),
      think: reasoning_content => chunk({ reasoning_content }),
      call({ id, name, input }) {
        const index = calls;
        calls += 1;
        const part = (more: Json) => chunk({ tool_calls: [{ index, ...more }] });
        return (
          part({ id, type: 'function', function: { name, arguments: '' } }) +
          part({ function: { arguments: JSON.stringify(input) } })
        );
      },
      fail: message => event({ ...common, error: { code: 502, message }, choices: [] }),
      end: answer =>
        chunk({}, finishReason(answer)) +
        event({ ...common, choices: [], usage: usageOf(answer) }) +
        event('[DONE]'),
    };
  },

  whole: answer => ({
    id: answer.id,
    object: 'chat.completion',
    created: seconds(),
    model: answer.model,
    choices: [
      {
        index: 0,
        finish_reason: finishReason(answer),
        message: {
          role: 'assistant',
          content: answer.text,
          ...(answer.reasoning && { reasoning_content: answer.reasoning }),
          ...(answer.calls.length > 0 && {
            tool_calls: answer.calls.map(({ id, name, input }) => ({
              id,
              type: 'function',
              function: { name, arguments: JSON.stringify(input) },
            })),
          }),
        },
      },
    ],
    usage: usageOf(answer),
  }),
};

function finishReason({ calls }: FinishedAnswer): string {
  return calls.length > 0 ? 'tool_calls' : 'stop';
}

function usageOf(answer: FinishedAnswer): Json {
  return {
    prompt_tokens: answer.inputTokens,
    completion_tokens: answer.outputTokens,
    total_tokens: answer.inputTokens + answer.outputTokens,
    ...costOf(answer),
  };
}

function seconds(): number {
  return Math.floor(Date.now() / 1000);
}
