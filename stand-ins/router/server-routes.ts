/** What the computers of an account ask about its servers and its cloud workspace. */
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { keyIdOf, userOf } from './caller.ts';
import { controlTokenSchema } from './cloud.ts';
import { HttpFailure } from './http-failure.ts';
import type { Exchange } from './router-state.ts';

export const SERVER_ROUTES = {
  'GET /app/v1/servers': async (exchange: Exchange) => {
    const data = await exchange.state.servers.list(userOf(exchange).email);
    writeJson(exchange.response, 200, { data });
  },
  'POST /app/v1/servers/:id/redeem': async (exchange: Exchange) => {
    const { state, response } = exchange;
    writeJson(response, 200, await state.servers.redeem(userOf(exchange).email, idOf(exchange)));
  },
  'DELETE /app/v1/servers/:id': async (exchange: Exchange) => {
    await exchange.state.servers.remove(userOf(exchange).email, idOf(exchange));
    writeJson(exchange.response, 200, {});
  },
  'GET /app/v1/workspaces': (exchange: Exchange) => {
    const workspace = exchange.state.workspaces.of(userOf(exchange).email);
    writeJson(exchange.response, 200, { data: workspace ? [workspace] : [] });
  },
  'POST /app/v1/workspaces': async (exchange: Exchange) => {
    const workspace = await exchange.state.workspaces.ensure(userOf(exchange));
    writeJson(exchange.response, 200, workspace);
  },
  'DELETE /app/v1/workspaces/:id': async (exchange: Exchange) => {
    await exchange.state.workspaces.remove(userOf(exchange).email, idOf(exchange));
    writeJson(exchange.response, 200, {});
  },
  'POST /v1/cloud/control-token': async (exchange: Exchange) => {
    keyIdOf(exchange);
    const { data } = controlTokenSchema.safeParse(JSON.parse(exchange.body.toString()));
    if (!data) throw new HttpFailure({ refuse: 400, message: 'Not a request for a grant' });
    writeJson(exchange.response, 200, await exchange.state.cloud.grant(data.region));
  },
};

function idOf({ url }: Exchange): string {
  return url.pathname.split('/')[4] ?? '';
}
