/** What the computers of an account ask about its servers and its cloud workspace. */
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { userOf } from './caller.ts';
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
};

function idOf({ url }: Exchange): string {
  return url.pathname.split('/')[4] ?? '';
}
