import { isRecord } from '../../../src/shared/unknown-values.ts';
import type { ModelMessage, ToolCall } from '../script.ts';
import {
  type BegunAnswer,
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

export const responses: Protocol = {
  read: body => ({
    effort: isRecord(body.reasoning) ? textOf(body.reasoning.effort) || null : null,
    messages: [
      ...(body.instructions ? [message('system', body.instructions)] : []),
      ...(typeof body.input === 'string'
        ? [message('user', body.input)]
        : recordsOf(body.input).map(messageOfItem)),
    ],
    tools: recordsOf(body.tools).map(({ name, parameters }) => ({
      name: textOf(name),
      inputs: inputNames(parameters),
    })),
  }),

  events(begun) {
    let number = 0;
    const send = (type: string, more: Json) => {
      number += 1;
      return event({ type, sequence_number: number, ...more }, type);
    };
    const item = (text: string) => ({ ...textItem(begun, text), status: 'in_progress' });
    const place = { output_index: 0, item_id: textItem(begun, '').id };
    let calls = 0;
    let spoken = '';
    /** The answer's words are its first item, even when there are none. */
    return {
      begin: () =>
        send('response.created', { response: { ...envelopeOf(begun), status: 'in_progress' } }) +
        send('response.output_item.added', { output_index: 0, item: item('') }),
      say(delta) {
        spoken += delta;
        return send('response.output_text.delta', { ...place, content_index: 0, delta });
      },
      think: delta =>
        send('response.reasoning_summary_text.delta', { ...place, summary_index: 0, delta }),
      call(call) {
        calls += 1;
        const done = callItem(call);
        const at = { output_index: calls, item_id: done.id };
        return (
          send('response.output_item.added', {
            output_index: calls,
            item: { ...done, arguments: '', status: 'in_progress' },
          }) +
          send('response.function_call_arguments.delta', { ...at, delta: done.arguments }) +
          send('response.function_call_arguments.done', { ...at, arguments: done.arguments }) +
          send('response.output_item.done', { output_index: calls, item: done })
        );
      },
      fail: text => send('error', { code: 'server_error', message: text, param: null }),
      end: answer =>
        send('response.output_item.done', { output_index: 0, item: textItem(begun, spoken) }) +
        send('response.completed', { response: responses.whole(answer) }),
    };
  },

  whole: answer => ({
    ...envelopeOf(answer),
    status: 'completed',
    output: [textItem(answer, answer.text), ...answer.calls.map(callItem)],
    usage: usageOf(answer),
  }),
};

function messageOfItem(item: Json): ModelMessage {
  if (item.type === 'function_call') {
    const { call_id, name, arguments: input } = item;
    const call = { id: textOf(call_id), name: textOf(name), input: inputOf(input) };
    return { role: 'assistant', text: '', calls: [call] };
  }
  if (item.type === 'function_call_output') return message('tool', item.output);
  const { role, content } = item;
  if (role === 'system' || role === 'developer') return message('system', content);
  return message(role === 'assistant' ? 'assistant' : 'user', content);
}

function message(role: ModelMessage['role'], content: unknown): ModelMessage {
  return { role, text: contentText(content), calls: [] };
}

function envelopeOf({ id, model }: BegunAnswer): Json {
  return { id, object: 'response', created_at: Math.floor(Date.now() / 1000), model, output: [] };
}

function textItem({ id }: BegunAnswer, text: string): Json {
  const content = [{ type: 'output_text', text, annotations: [] }];
  return { id: `msg_${id}`, type: 'message', role: 'assistant', status: 'completed', content };
}

function callItem({ id, name, input }: ToolCall) {
  return {
    id: `fc_${id}`,
    type: 'function_call',
    status: 'completed',
    call_id: id,
    name,
    arguments: JSON.stringify(input),
  };
}

function usageOf(answer: FinishedAnswer): Json {
  return {
    input_tokens: answer.inputTokens,
    output_tokens: answer.outputTokens,
    total_tokens: answer.inputTokens + answer.outputTokens,
    ...costOf(answer),
  };
}
