/** The paths of the router, as far as the application and its engine use them. */
import type { RouterProtocol } from '../../src/domain/account/router-records.ts';
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { isRecord } from '../../src/shared/unknown-values.ts';
import { tokensOf } from './answer-player.ts';
import { keyIdOf, userOf } from './caller.ts';
import { complete } from './completions.ts';
import { DEVICE_ROUTES } from './computers/device-routes.ts';
import { HttpFailure } from './http-failure.ts';
import { isTranscriptionModel } from './models.ts';
import { PAGE_ROUTES } from './page-routes.ts';
import { type Json, textOf } from './protocols/protocol.ts';
import type { Exchange } from './router-state.ts';
import { SERVER_ROUTES } from './server-routes.ts';
import { transcribe } from './transcription.ts';

type Route = (exchange: Exchange) => void | Promise<void>;

const ROUTES: Readonly<Record<string, Route>> = {
  'GET /v1/models': async exchange => {
    keyIdOf(exchange);
    const { state, url, response } = exchange;
    const wished = url.searchParams.get('output_modalities') ?? 'text';
    const all = wished.split(',').includes('transcription');
    const data = (await state.offer()).filter(model => all || !isTranscriptionModel(model));
    writeJson(response, 200, { data });
  },
  'GET /v1/credits': exchange => {
    const data = exchange.state.accounts.credits(keyIdOf(exchange));
    writeJson(exchange.response, 200, { data });
  },
  'GET /v1/key': exchange => {
    const data = exchange.state.accounts.describeKey(keyIdOf(exchange));
    writeJson(exchange.response, 200, { data });
  },
  'DELETE /app/v1/key': exchange => {
    const { email } = userOf(exchange);
    exchange.state.accounts.revoke(keyIdOf(exchange));
    exchange.state.relay.endRevoked(email);
    exchange.response.writeHead(204).end();
  },
  'POST /app/v1/auth/device/exchange': exchange => {
    const { state, response } = exchange;
    const { code, code_verifier } = jsonOf(exchange);
    const { user, device } = state.signIns.exchange(textOf(code), textOf(code_verifier));
    const issued = state.accounts.issueKey(user, device);
    writeJson(response, 200, { key: issued.key, key_id: issued.keyId, user: issued.user });
  },
  'GET /v1/generation': exchange => {
    keyIdOf(exchange);
    const data = exchange.state.generations.get(exchange.url.searchParams.get('id') ?? '');
    if (!data) throw new HttpFailure({ refuse: 404, message: 'Generation not found' });
    writeJson(exchange.response, 200, { data });
  },
  'POST /v1/chat/completions': completing('chat_completions'),
  'POST /v1/responses': completing('responses'),
  'POST /v1/messages': completing('messages'),
  'POST /v1/messages/count_tokens': exchange => {
    keyIdOf(exchange);
    writeJson(exchange.response, 200, { input_tokens: tokensOf(exchange.body.toString()) });
  },
  'POST /v1/audio/transcriptions': exchange => {
    keyIdOf(exchange);
    return transcribe(exchange);
  },
  ...DEVICE_ROUTES,
  ...SERVER_ROUTES,
  ...PAGE_ROUTES,
};

/** An id within the path is ":id" in the name of its route, and one of a device ":device". */
export function routeFor(method: string, { pathname }: URL): Route | undefined {
  const path = pathname
    .replace(/(?<=\/)[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}(?=\/|$)/, ':id')
    .replace(/(?<=\/)[a-z2-7]{26}$/, ':device');
  return ROUTES[`${method} ${path}`];
}

function completing(protocol: RouterProtocol): Route {
  return exchange => complete(exchange, keyIdOf(exchange), protocol, jsonOf(exchange));
}

function jsonOf({ body }: Exchange): Json {
  try {
    const value: unknown = JSON.parse(body.toString());
    if (isRecord(value)) return value;
  } catch {}
  throw new HttpFailure({ refuse: 400, message: 'The body is not a JSON object' });
}
