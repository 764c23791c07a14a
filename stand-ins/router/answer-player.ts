/** Plays a model's answer, step by step, in the protocol and the way that the request asks for. */

import type { ServerResponse } from 'node:http';
import { setTimeout } from 'node:timers/promises';
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { HttpFailure } from './http-failure.ts';
import type { FinishedAnswer, Protocol } from './protocols/protocol.ts';
import type { ModelAnswer, ModelRequest, TokenUsage, ToolCall } from './script.ts';

const KEEP_ALIVE = 15_000;
const SIGNS_A_TOKEN = 4;

export interface Playing {
  readonly id: string;
  readonly request: ModelRequest;
  readonly protocol: Protocol;
  readonly response: ServerResponse;
  /** Milliseconds between two words. */
  readonly pace: number;
  /** Told once what the answer took, before its end is sent; gives what it costs. */
  readonly settle: (usage: TokenUsage) => number | null;
}

export async function playAnswer(steps: ModelAnswer, playing: Playing): Promise<void> {
  const [first] = steps;
  if (first && 'refuse' in first) throw new HttpFailure(first);
  const { id, request, protocol, response, pace, settle } = playing;
  const { model } = request;
  const set = steps.find(step => 'usage' in step)?.usage;
  const inputTokens = set?.inputTokens ?? tokensOf(JSON.stringify(request.messages));
  const events = protocol.events({ id, model, inputTokens });
  const write = (text: string) => request.streamed && response.write(text);
  if (request.streamed) {
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' });
  }
  const calls: ToolCall[] = [];
  let text = '';
  let reasoning = '';
  const finish = (): FinishedAnswer => {
    const outputTokens = tokensOf(text + reasoning + JSON.stringify(calls));
    const usage = set ?? { inputTokens, outputTokens };
    return { id, model, text, reasoning, calls, ...usage, cost: settle(usage) };
  };
  const keepAlive = setInterval(() => write(': keep-alive\n\n'), KEEP_ALIVE).unref();
  try {
    write(events.begin());
    for (const step of steps) {
      if ('say' in step || 'think' in step) {
        const said = 'say' in step;
        for (const piece of piecesOf(said ? step.say : step.think)) {
          if (said) text += piece;
          else reasoning += piece;
          write(said ? events.say(piece) : events.think(piece));
          if (pace > 0 && request.streamed) await wait(pace);
        }
      } else if ('call' in step) {
        const call = { id: `call_${id}_${calls.length}`, name: step.call, input: step.with };
        calls.push(call);
        write(events.call(call));
      } else if ('pause' in step) {
        await wait(step.pause);
      } else if ('fail' in step) {
        if (!request.streamed) throw new HttpFailure({ refuse: 500, message: step.fail });
        response.end(events.fail(step.fail));
        return;
      } else if ('breakOff' in step) {
        // What was said before still arrives.
        if (request.streamed) await new Promise(sent => response.write(': cut\n\n', sent));
        response.destroy();
        return;
      }
      // Nobody listens any more: what was said until now is what it costs.
      if (response.destroyed) break;
    }
    const answer = finish();
    if (request.streamed) response.end(events.end(answer));
    else writeJson(response, 200, protocol.whole(answer));
  } finally {
    clearInterval(keepAlive);
  }
}

/** Words with the blanks that follow them. */
function piecesOf(text: string): readonly string[] {
  return text.match(/\s*\S+\s*/g) ?? [text];
}

/** A rough count, as good as any for a model that isn't there. */
export function tokensOf(text: string): number {
  return Math.ceil(text.length / SIGNS_A_TOKEN);
}

/** A pause that keeps no process alive: whoever ends the stand-in need not sit it out. */
export async function wait(milliseconds: number): Promise<void> {
  await setTimeout(milliseconds, undefined, { ref: false });
}
