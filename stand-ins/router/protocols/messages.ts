import { isRecord } from '../../../src/shared/unknown-values.ts';
import type { ModelMessage } from '../script.ts';
import {
  type BegunAnswer,
  contentText,
  costOf,
  event,
  type FinishedAnswer,
  inputNames,
  type Json,
  type Protocol,
  recordsOf,
  textOf,
} from './protocol.ts';

export const messages: Protocol = {
  read: body => ({
    effort: isRecord(body.output_config) ? textOf(body.output_config.effort) || null : null,
    messages: [
      ...(body.system ? [message('system', body.system)] : []),
      ...recordsOf(body.messages).flatMap(({ role, content }) => {
        const results = recordsOf(content).filter(({ type }) => type === 'tool_result');
        const spoken = message(role === 'assistant' ? 'assistant' : 'user', content);
        return [
          ...results.map(result => message('tool', result.content)),
          ...(spoken.text || spoken.calls.length > 0 ? [spoken] : []),
        ];
      }),
    ],
    tools: recordsOf(body.tools).map(({ name, input_schema }) => ({
      name: textOf(name),
      inputs: inputNames(input_schema),
    })),
  }),

  events(begun) {
    const send = (type: string, more: Json) => event({ type, ...more }, type);
    let index = -1;
    let open: string | null = null;
    const close = () => {
      const closed = open === null ? '' : send('content_block_stop', { index });
      open = null;
      return closed;
    };
    /** Pieces of one kind that follow each other share a block. */
    const block = (type: string, start: Json) => {
      if (open === type && type !== 'tool_use') return '';
      const closed = close();
      open = type;
      index += 1;
      return closed + send('content_block_start', { index, content_block: { type, ...start } });
    };
    const delta = (type: string, more: Json) =>
      send('content_block_delta', { index, delta: { type, ...more } });
    return {
      begin: () =>
        send('message_start', {
          message: {
            ...envelopeOf(begun),
            content: [],
            stop_reason: null,
            usage: { input_tokens: begun.inputTokens, output_tokens: 0 },
          },
        }),
      say: text => block('text', { text: '' }) + delta('text_delta', { text }),
      think: thinking =>
        block('thinking', { thinking: '', signature: '' }) + delta('thinking_delta', { thinking }),
      call: ({ id, name, input }) =>
        block('tool_use', { id, name, input: {} }) +
        delta('input_json_delta', { partial_json: JSON.stringify(input) }),
      fail: text => send('error', { error: { type: 'api_error', message: text } }),
      end: answer =>
        close() +
        send('message_delta', {
          delta: { stop_reason: stopReason(answer), stop_sequence: null },
          usage: { output_tokens: answer.outputTokens, ...costOf(answer) },
        }) +
        send('message_stop', {}),
    };
  },

  whole: answer => ({
    ...envelopeOf(answer),
    content: [
      ...(answer.reasoning
        ? [{ type: 'thinking', thinking: answer.reasoning, signature: '' }]
        : []),
      ...(answer.text ? [{ type: 'text', text: answer.text }] : []),
      ...answer.calls.map(call => ({ type: 'tool_use', ...call })),
    ],
    stop_reason: stopReason(answer),
    usage: {
      input_tokens: answer.inputTokens,
      output_tokens: answer.outputTokens,
      ...costOf(answer),
    },
  }),
};

function message(role: ModelMessage['role'], content: unknown): ModelMessage {
  const calls = recordsOf(content).filter(({ type }) => type === 'tool_use');
  return {
    role,
    text: contentText(content),
    calls: calls.map(({ id, name, input }) => ({
      id: textOf(id),
      name: textOf(name),
      input: isRecord(input) ? input : {},
    })),
  };
}

function envelopeOf({ id, model }: BegunAnswer): Json {
  return { id, type: 'message', role: 'assistant', model, stop_sequence: null };
}

function stopReason({ calls }: FinishedAnswer): string {
  return calls.length > 0 ? 'tool_use' : 'end_turn';
}
