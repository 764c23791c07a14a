/** Completions of every protocol: who may ask, what the model says, and what it costs. */
import { randomUUID } from 'node:crypto';
import { toMillionth } from '../../src/domain/account/money.ts';
import type { RouterProtocol } from '../../src/domain/account/router-records.ts';
import { playAnswer } from './answer-player.ts';
import { HttpFailure } from './http-failure.ts';
import { isTranscriptionModel, type ModelRecord } from './models.ts';
import { passOn } from './pass-on.ts';
import { chatCompletions } from './protocols/chat-completions.ts';
import { messages } from './protocols/messages.ts';
import { type Json, type Protocol, textOf } from './protocols/protocol.ts';
import { responses } from './protocols/responses.ts';
import type { Exchange, RouterState } from './router-state.ts';
import type { ModelRequest, TokenUsage } from './script.ts';

const GENERATIONS_KEPT = 1000;

const PROTOCOLS: Readonly<Record<RouterProtocol, Protocol>> = {
  chat_completions: chatCompletions,
  responses,
  messages,
};

export async function complete(
  exchange: Exchange,
  keyId: string,
  name: RouterProtocol,
  body: Json,
): Promise<void> {
  const { state, response } = exchange;
  if (state.modelServer && name === 'chat_completions') {
    return passOn(state.modelServer, body, response);
  }
  const protocol = PROTOCOLS[name];
  const model = (await state.offer()).find(({ id }) => id === body.model);
  if (!model || isTranscriptionModel(model)) {
    throw new HttpFailure({ refuse: 404, message: `No such model: ${textOf(body.model)}` });
  }
  checkFunds(state, keyId, model);
  const request: ModelRequest = {
    protocol: name,
    model: model.id,
    streamed: body.stream === true,
    ...protocol.read(body),
  };
  const id = `gen-${randomUUID()}`;
  await playAnswer(await state.play(request), {
    id,
    request,
    protocol,
    response,
    pace: state.pace,
    settle: usage => settle(state, keyId, model, id, usage),
  });
}

function checkFunds({ accounts }: RouterState, keyId: string, model: ModelRecord): void {
  if (!model.is_free) {
    if (accounts.canPay(keyId)) return;
    throw new HttpFailure({ refuse: 402, message: 'Insufficient credits' });
  }
  const { remaining, resets_at } = accounts.freeQuota(keyId);
  if (remaining > 0) return;
  const metadata = { reason: 'free_quota_exhausted', resets_at };
  throw new HttpFailure({ refuse: 402, message: 'Free token quota exhausted', metadata });
}

function settle(
  { accounts, generations }: RouterState,
  keyId: string,
  model: ModelRecord,
  id: string,
  usage: TokenUsage,
): number | null {
  const { inputTokens, outputTokens } = usage;
  const { prompt, completion } = model.pricing;
  const price = Number(prompt ?? 0) * inputTokens + Number(completion ?? 0) * outputTokens;
  const cost = usage.cost === undefined ? toMillionth(price) : usage.cost;
  const freeTokens = model.is_free ? inputTokens + outputTokens : 0;
  accounts.charge(keyId, { cost: cost ?? 0, freeTokens });
  generations.set(id, {
    id,
    model: model.id,
    created_at: new Date().toISOString(),
    tokens_prompt: inputTokens,
    tokens_completion: outputTokens,
    total_cost: cost ?? toMillionth(price),
  });
  const [oldest] = generations.keys();
  if (generations.size > GENERATIONS_KEPT && oldest) generations.delete(oldest);
  return cost;
}
