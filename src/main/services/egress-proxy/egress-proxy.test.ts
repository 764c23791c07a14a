import { once } from 'node:events';
import { Agent as HttpAgent, get as httpGet, type IncomingMessage } from 'node:http';
import { Agent as HttpsAgent, get as httpsGet } from 'node:https';
import { text } from 'node:stream/consumers';
import { connect as connectTls } from 'node:tls';
import { expect, test, vi } from 'vitest';
import { certificate } from './fixtures/certificate.ts';
import {
  AUTHORIZED,
  SITE,
  serveHttp,
  serveHttps,
  serveTcp,
  startProxy,
  TOKEN,
} from './fixtures/proxy.ts';

test('an ordinary client reaches an allowed server with the token in the proxy address', async () => {
  const secure = await serveHttps((request, response) => response.end(`secure ${request.url}`));
  const plain = await serveHttp((request, response) => response.end(`plain ${request.url}`));
  const { proxy, log } = await startProxy(SITE, undefined, {
    upstreamPort: (_, port) => (port === 443 ? secure : plain),
  });
  const address = `http://tarn:${TOKEN}@127.0.0.1:${proxy.port}`;
  const proxyEnv = { HTTP_PROXY: address, HTTPS_PROXY: address };
  const asked = [
    httpsGet('https://site.local/a', { agent: new HttpsAgent({ proxyEnv }), ca: certificate.cert }),
    httpGet('http://site.local/b?c', { agent: new HttpAgent({ proxyEnv }) }),
  ];
  const answers = asked.map(async request => {
    const [response]: IncomingMessage[] = await once(request, 'response');
    return response && text(response);
  });
  expect(await Promise.all(answers)).toEqual(['secure /a', 'plain /b?c']);
  expect(log.toSorted()).toEqual([
    'CONNECT site.local:443 allowlist',
    'HTTP site.local:80 allowlist',
  ]);
});

const basic = (credentials: string) =>
  `Proxy-Authorization: basic ${Buffer.from(credentials).toString('base64')}`;
const LOGIN = '407 Proxy Authentication Required';

test.each([
  ['CONNECT site.local', 'X: none', LOGIN, '{"error":"proxy authentication required"}'],
  ['GET http://site.local/', basic('tarn:guess'), LOGIN, 'Basic realm="tarn"'],
  ['CONNECT site.local', basic(TOKEN), LOGIN, 'Proxy-Authenticate: Basic realm="tarn"'],
  ['CONNECT site.local', `Proxy-Authorization: Digest ${TOKEN}`, LOGIN, ''],
  ['CONNECT ::1', 'X: none', '400 Bad Request', '"reason":"invalid CONNECT target"'],
  ['CONNECT site.local:0', AUTHORIZED, '400 Bad Request', ''],
  ['GET /', AUTHORIZED, '400 Bad Request', 'absolute-form http:// request-target required'],
  ['GET https://site.local/', AUTHORIZED, '400 Bad Request', 'use CONNECT for https'],
  ['CONNECT site.local:22', basic(`x:${TOKEN}`), '403 Forbidden', '"reason":"bad-port"'],
  ['GET http://a.example/', AUTHORIZED, '403 Forbidden', '"reason":"not-in-allowlist"'],
  ['CONNECT unknown.site.local', AUTHORIZED, '502 Bad Gateway', '"reason":"dns"'],
  ['GET http://site.local/', AUTHORIZED, '502 Bad Gateway', '"reason":"connect"'],
  ['CONNECT site.local', AUTHORIZED, '502 Bad Gateway', '"reason":"connect"'],
])('%s with "%s" is answered %s', async (line, authorization, status, said) => {
  const { send } = await startProxy({ ...SITE, allowlist: ['site.local', '*.site.local'] }, 1, {
    resolve: async host => (host === 'site.local' ? ['127.0.0.1'] : Promise.reject(new Error())),
  });
  const answer = await send(`${line} HTTP/1.1`, 'Host: x', 'Connection: close', authorization);
  expect(answer).toMatch(new RegExp(`^HTTP/1.1 ${status}\r\n`));
  expect(answer).toContain(said);
});

test('the first address that answers is taken', async () => {
  const port = await serveTcp(socket => socket.end('here'));
  const { tunnel } = await startProxy(SITE, port, {
    resolve: async () => ['127.0.0.2', '127.0.0.1'],
  });
  expect(await text(await tunnel())).toBe('here');
});

test('a token has so many connections, and gets each back when it ends', async () => {
  const port = await serveTcp(() => {});
  const { tunnel, policies, log } = await startProxy(SITE, port, { tunnelMaxPerToken: 2 });
  policies.set('another', SITE);
  const first = await tunnel();
  await tunnel();
  await expect(tunnel()).rejects.toThrow(/^HTTP\/1.1 503 .*"tunnel limit reached".*tunnel-limit/s);
  expect(log.at(-1)).toBe('CONNECT site.local:443 tunnel-limit');
  await tunnel(undefined, 'Proxy-Authorization: Bearer another');
  first.destroy();
  await vi.waitFor(() => tunnel());
});

test('look-ups that nobody answers count against their token until they end', async () => {
  const lookup = Promise.withResolvers<string[]>();
  const { tunnel } = await startProxy(SITE, 1, {
    tunnelMaxPerToken: 1,
    dnsTimeoutMs: 10,
    resolve: () => lookup.promise,
  });
  await expect(tunnel()).rejects.toThrow('"dns"');
  await expect(tunnel()).rejects.toThrow('"tunnel-limit"');
  lookup.resolve([]);
  await expect(tunnel()).rejects.toThrow('"dns"');
});

test('a change of the policy cuts what it no longer allows, and nothing else', async () => {
  const port = await serveHttp(() => {});
  const { proxy, policies, tunnel, send, log } = await startProxy(
    { ...SITE, routerHost: 'router.local' },
    port,
  );
  const router = await tunnel('router.local');
  const site = await tunnel();
  const forwarded = send('GET http://site.local/ HTTP/1.1', 'Host: x', AUTHORIZED);
  await expect.poll(() => log).toHaveLength(3);
  policies.set(TOKEN, { mode: 'off', allowlist: [], routerHost: 'router.local' });
  proxy.revalidate(TOKEN);
  expect(await text(site)).toBe('');
  expect(await forwarded).toBe('');
  expect(router.readableEnded).toBe(false);
  policies.delete(TOKEN);
  proxy.revalidate(TOKEN);
  expect(await text(router)).toBe('');
});

test('a token that dies while its name is looked up connects to nothing', async () => {
  let connections = 0;
  const port = await serveTcp(() => {
    connections += 1;
  });
  const { policies, send } = await startProxy(SITE, port, {
    resolve: async () => {
      policies.delete(TOKEN);
      return ['127.0.0.1'];
    },
  });
  expect(await send('CONNECT site.local HTTP/1.1', AUTHORIZED)).toBe('');
  expect(connections).toBe(0);
});

test.each([
  ['without traffic', { tunnelIdleTimeoutMs: 100 }, 0],
  ['that lasts too long, whatever its traffic', { tunnelOverallTimeoutMs: 100 }, 10],
])('a tunnel %s ends', async (_, limits, everyMs) => {
  const port = await serveTcp(socket => {
    const timer = everyMs > 0 ? setInterval(() => socket.write('.'), everyMs) : undefined;
    socket.once('close', () => clearInterval(timer));
  });
  const { tunnel } = await startProxy(SITE, port, limits);
  await text(await tunnel());
});

test('a client that has nothing more to say still hears the server to the end', async () => {
  const port = await serveTcp(socket => {
    socket.once('end', () => socket.end('x'.repeat(10_000_000)));
  });
  const { tunnel } = await startProxy(SITE, port);
  const client = await tunnel();
  client.end();
  expect(await text(client)).toHaveLength(10_000_000);
});

test('closing the proxy ends every connection', async () => {
  const port = await serveTcp(() => {});
  const { proxy, tunnel, dial } = await startProxy(SITE, port);
  const open = [await tunnel(), dial()];
  await Promise.all([proxy.close(), proxy.close()]);
  expect(await Promise.all(open.map(socket => text(socket).catch(() => '')))).toEqual(['', '']);
});

test.each([
  ['the same name', 'site.local', true],
  ['another allowed name', 'www.site.local', true],
  ['no name', '', true],
  ['a name that is not allowed', 'evil.example', false],
])('within TLS a client may ask for %s: %s', async (_, servername, passes) => {
  const port = await serveHttps(() => {});
  const policy = { ...SITE, allowlist: ['site.local', 'www.site.local'] };
  const { tunnel, log } = await startProxy(policy, port);
  const secure = connectTls({ socket: await tunnel(), servername, rejectUnauthorized: false });
  const outcome = once(secure, 'secureConnect').then(
    () => true,
    () => false,
  );
  expect(await outcome).toBe(passes);
  const refused = `CONNECT ${servername}:443 sni-mismatch`;
  expect(log.filter(line => line === refused)).toHaveLength(passes ? 0 : 1);
});
