/** The stand-in's own page, where the developer signs in, and what that page asks for. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { HttpFailure } from './http-failure.ts';
import type { Exchange } from './router-state.ts';
import { troubleSchema } from './troubles.ts';

const POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self'; connect-src 'self'; img-src data:; " +
  "base-uri 'none'; form-action 'none'; frame-ancestors 'none'";

const signInSchema = z.object({
  name: z.string().trim().max(100),
  email: z.email(),
  device: z.string().max(200),
  challenge: z.string().length(43),
});

const accountSchema = z.object({ email: z.email() });

export const PAGE_ROUTES = {
  'GET /': file('page.html', 'text/html'),
  'GET /page/page.css': file('page.css', 'text/css'),
  'GET /page/page.js': file('page.js', 'text/javascript'),
  'GET /stand-in/users': ({ state, response }: Exchange) => {
    writeJson(response, 200, state.accounts.users);
  },
  'POST /stand-in/authorize': ({ state, body, response }: Exchange) => {
    const { name, email, device, challenge } = parse(signInSchema, body);
    const user = { name: name || email, email };
    writeJson(response, 200, { code: state.signIns.allow({ user, device, challenge }) });
  },
  'POST /stand-in/enrol': async ({ state, body, response }: Exchange) => {
    const { email } = parse(accountSchema, body);
    const { server } = await state.servers.enrol({ name: email, email });
    writeJson(response, 200, { name: server.host });
  },
  'POST /stand-in/sleep': async ({ state, body, response }: Exchange) => {
    await state.workspaces.put(parse(accountSchema, body).email, 'sleeping');
    writeJson(response, 200, {});
  },
  'POST /stand-in/trouble': ({ state, body, response }: Exchange) => {
    state.troubles.add(parse(troubleSchema, body));
    writeJson(response, 200, {});
  },
};

function file(name: string, type: string) {
  return async ({ response }: Exchange) => {
    const text = await readFile(join(import.meta.dirname, 'page', name));
    response.writeHead(200, {
      'content-type': `${type}; charset=utf-8`,
      'content-security-policy': POLICY,
      'cache-control': 'no-store',
    });
    response.end(text);
  };
}

function parse<T>(schema: z.ZodType<T>, body: Buffer): T {
  try {
    return schema.parse(JSON.parse(body.toString()));
  } catch (error) {
    const message = error instanceof z.ZodError ? z.prettifyError(error) : 'Not JSON';
    throw new HttpFailure({ refuse: 400, message });
  }
}
