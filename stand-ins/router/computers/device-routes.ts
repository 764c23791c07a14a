/** What the computers of an account ask about one another. */
import { z } from 'zod';
import { writeJson } from '../../../src/shared/node/http-bodies.ts';
import { keyIdOf, userOf } from '../caller.ts';
import { HttpFailure } from '../http-failure.ts';
import type { Exchange } from '../router-state.ts';
import { nameSchema, registrationSchema } from './account-devices.ts';

export const DEVICE_ROUTES = {
  'PUT /app/v1/remote/device': (exchange: Exchange) => {
    const keyId = keyIdOf(exchange);
    const device = exchange.state.devices.register(keyId, bodyOf(exchange, registrationSchema));
    writeJson(exchange.response, 200, { device });
  },
  'GET /app/v1/remote/devices': (exchange: Exchange) => {
    const { devices } = exchange.state;
    const self = devices.deviceOf(keyIdOf(exchange))?.device_id ?? null;
    writeJson(exchange.response, 200, { self, devices: devices.list(userOf(exchange).email) });
  },
  'PATCH /app/v1/remote/devices/:device': (exchange: Exchange) => {
    const { devices } = exchange.state;
    const by = devices.deviceOf(keyIdOf(exchange))?.device_id;
    const { name } = bodyOf(exchange, z.object({ name: nameSchema }));
    const id = exchange.url.pathname.split('/').at(-1) ?? '';
    const device = devices.rename(userOf(exchange).email, id, name, by);
    writeJson(exchange.response, 200, { device });
  },
  'POST /app/v1/remote/tickets': (exchange: Exchange) => {
    writeJson(exchange.response, 200, exchange.state.devices.ticketFor(keyIdOf(exchange)));
  },
};

function bodyOf<T>({ body }: Exchange, schema: z.ZodType<T>): T {
  try {
    return schema.parse(JSON.parse(body.toString()));
  } catch (error) {
    const message = error instanceof z.ZodError ? z.prettifyError(error) : 'Not JSON';
    throw new HttpFailure({ refuse: 400, message });
  }
}
