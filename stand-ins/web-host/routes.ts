/** What the host answers over HTTP. */
import { hash, randomBytes } from 'node:crypto';
import { createReadStream, existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { basename, extname, join, resolve } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { applicationFolder } from '../../src/main/desktop/application-build.ts';
import { contentSecurityPolicy } from '../../src/shared/csp.ts';
import { BodyAccumulator } from '../../src/shared/node/http-bodies.ts';
import { escapeMarkup } from '../../src/shared/plain-text.ts';
import { isRecord, messageOf } from '../../src/shared/unknown-values.ts';
import { WEB_HOST_PATHS, WEB_SESSION_HEADER } from '../../src/shared/web-host/web-host-protocol.ts';
import { htmlPage, withRouterPages } from './html.ts';
import type { WebHost } from './web-host.ts';

const COOKIE = 'tarn-web-session';
const SIGN_IN = '/auth/login';
const LOGOUT = '/auth/logout';
const UPLOAD_MAX = 20 * 1024 * 1024;
const PAGES = join(applicationFolder, 'dist/renderer');
/** What `npm run package` has made here is offered for download. */
const RELEASES = join(applicationFolder, 'dist/package');
const RELEASE_LIST = join(RELEASES, 'downloads.json');

const PAGE_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.json': 'application/json',
};

interface Exchange {
  readonly host: WebHost;
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
}

type Route = (exchange: Exchange) => Promise<void> | void;

const ROUTES: Readonly<Record<string, Route>> = {
  'GET /web-config.json': sendConfig,
  [`GET ${SIGN_IN}`]: ({ host, response }) => redirect(response, host.signIn.begin(host.port)),
  'GET /desktop-downloads.json': sendReleaseList,
  'GET /callback': finishSignIn,
  [`POST ${LOGOUT}`]: signOut,
  [`POST ${WEB_HOST_PATHS.tickets}`]: sendTicket,
  [`POST ${WEB_HOST_PATHS.consents}`]: sendConsentPage,
  [`POST ${WEB_HOST_PATHS.upload}`]: takeUpload,
};

export async function answerWith(
  host: WebHost,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const url = new URL(request.url ?? '/', host.url);
  const exchange = { host, url, request, response };
  try {
    if (!comesFromHere(host, request)) return fail(response, 403);
    const { method = 'GET' } = request;
    const route = ROUTES[`${method} ${url.pathname}`];
    if (route) await route(exchange);
    else if (url.pathname.startsWith('/consent/')) await answerConsent(exchange);
    else if (method !== 'GET') fail(response, 404);
    else if (url.pathname.startsWith(`${WEB_HOST_PATHS.files}/`)) await sendFile(exchange);
    else if (url.pathname.startsWith(`${WEB_HOST_PATHS.downloads}/`)) await sendDownload(exchange);
    else if (url.pathname.startsWith('/releases/')) await sendRelease(exchange);
    else await sendPage(exchange);
  } catch (error) {
    console.error(`web host: ${messageOf(error)}`);
    if (!response.headersSent) fail(response, 500);
    else response.destroy();
  }
}

/** A ticket opens one socket, for a page of this host. */
export function mayConnect(host: WebHost, request: IncomingMessage): boolean {
  const { pathname, searchParams } = new URL(request.url ?? '/', host.url);
  return (
    pathname === WEB_HOST_PATHS.socket &&
    request.headers.origin === host.url &&
    host.useTicket(searchParams.get('ticket') ?? '')
  );
}

/**
 * Pages of the web can reach this port, too, under a name of their own. The consents' pages have
 * another name than the application's, so that this one can't press their buttons.
 */
function comesFromHere({ url, port }: WebHost, { headers, method }: IncomingMessage): boolean {
  const consents = `http://localhost:${port}`;
  const asked = `http://${headers.host}`;
  if (asked !== url && asked !== consents) return false;
  return method === 'GET' || headers.origin === asked;
}

async function sendConfig({ host, request, response }: Exchange): Promise<void> {
  const user = host.admits(sessionOf(request)) ? await host.user() : null;
  sendJson(response, 200, {
    socket: WEB_HOST_PATHS.tickets,
    signIn: SIGN_IN,
    logout: LOGOUT,
    consent: WEB_HOST_PATHS.consents,
    ...(existsSync(RELEASE_LIST) && {
      downloads: '/desktop-downloads.json',
    }),
    ...(user !== null && {
      bootScope: hash('sha256', `${host.url} ${user}`, 'base64url'),
    }),
  });
}

async function sendReleaseList({ host, response }: Exchange): Promise<void> {
  const manifest: unknown = JSON.parse(await readFile(RELEASE_LIST, 'utf8'));
  sendJson(response, 200, { base: host.url, manifest });
}

async function finishSignIn({ host, url, response }: Exchange): Promise<void> {
  const credential = await host.signIn.finish(url.searchParams);
  if (!credential) return redirect(response, '/');
  try {
    await host.core.adoptDeviceCredential(credential);
  } catch (error) {
    const text = `<p>${escapeMarkup(messageOf(error))}</p><a href="${SIGN_IN}">Try again</a>`;
    return sendHtml(response, 403, htmlPage('Not signed in', text));
  }
  response.setHeader(
    'Set-Cookie',
    `${COOKIE}=${host.openSession()}; HttpOnly; SameSite=Lax; Path=/; Max-Age=31536000`,
  );
  redirect(response, '/');
}

async function signOut({ host, request, response }: Exchange): Promise<void> {
  if (!host.admits(sessionOf(request))) return fail(response, 401);
  await host.core.dispatch('auth.signOut', []);
  host.endSession();
  response.writeHead(204).end();
}

async function sendTicket({ host, request, response }: Exchange): Promise<void> {
  if (!host.admits(sessionOf(request)) || (await host.user()) === null) {
    return sendJson(response, 401, { signIn: SIGN_IN });
  }
  sendJson(response, 200, { url: `${WEB_HOST_PATHS.socket}?ticket=${host.issueTicket()}` });
}

async function sendConsentPage({ host, request, response }: Exchange): Promise<void> {
  if (!host.admits(sessionOf(request))) return fail(response, 401);
  const asked: unknown = JSON.parse((await bodyOf(request)).toString());
  const path = isRecord(asked) ? host.consents.pathOf(String(asked.id)) : null;
  if (path === null) return fail(response, 404);
  sendJson(response, 200, { url: `http://localhost:${host.port}${path}` });
}

async function answerConsent({ host, url, request, response }: Exchange): Promise<void> {
  const id = basename(url.pathname);
  const isAnswer = request.method === 'POST';
  const form = isAnswer ? new URLSearchParams((await bodyOf(request)).toString()) : null;
  const page =
    request.headers.host === `localhost:${host.port}`
      ? host.consents.page(id, url.searchParams, form?.get('button') ?? null)
      : null;
  if (page === null) return fail(response, 404);
  if (isAnswer) host.links.tell({ type: 'request', request: { kind: 'consentClosed', id } });
  sendHtml(response, 200, page);
}

async function takeUpload({ host, url, request, response }: Exchange): Promise<void> {
  const token = request.headers[WEB_SESSION_HEADER];
  if (typeof token !== 'string' || !host.links.hasToken(token)) return fail(response, 401);
  const item = { name: url.searchParams.get('name') ?? '', bytes: await bodyOf(request) };
  const kept = await host.links.runFor(token, () => host.core.attachFiles([item]));
  sendJson(response, 200, kept);
}

async function sendFile({ host, url, request, response }: Exchange): Promise<void> {
  const [token = '', kind, ...rest] = url.pathname
    .slice(WEB_HOST_PATHS.files.length + 1)
    .split('/');
  if (!host.links.hasToken(token)) return fail(response, 403);
  const { range } = request.headers;
  const asked = new Request(`tarn-${kind}://${rest.join('/')}${url.search}`, {
    headers: range ? { range } : {},
  });
  const { core } = host;
  const answer =
    kind === 'preview'
      ? await core.previewProtocolHandler(asked)
      : await core.fileProtocolHandler(asked);
  const headers = new Headers(answer.headers);
  const target = headers.get('Location');
  if (target) {
    headers.set(
      'Location',
      target.replace(/^tarn-(\w+):\//, `${WEB_HOST_PATHS.files}/${token}/$1`),
    );
  }
  // It shares its host with the application's page, and its address holds the token.
  if (headers.get('Content-Type')?.startsWith('text/html')) {
    headers.append('Content-Security-Policy', 'sandbox');
  }
  headers.set('Referrer-Policy', 'no-referrer');
  response.writeHead(answer.status, Object.fromEntries(headers));
  if (answer.body) await pipeline(Readable.fromWeb(answer.body as never), response);
  else response.end();
}

async function sendDownload({ host, url, response }: Exchange): Promise<void> {
  const [token = '', id = ''] = url.pathname.slice(WEB_HOST_PATHS.downloads.length + 1).split('/');
  const file = host.links.hasToken(token) ? host.download(decodeURIComponent(id)) : undefined;
  if (!file) return fail(response, 404);
  response.writeHead(200, {
    'Content-Type': 'application/octet-stream',
    'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(basename(file))}`,
  });
  await pipeline(createReadStream(file), response);
}

async function sendRelease({ url, response }: Exchange): Promise<void> {
  const file = join(RELEASES, basename(decodeURIComponent(url.pathname)));
  if (!existsSync(file)) return fail(response, 404);
  response.writeHead(200, { 'Content-Type': 'application/octet-stream' });
  await pipeline(createReadStream(file), response);
}

/** The built pages, as any web server has them. */
async function sendPage({ host, url, response }: Exchange): Promise<void> {
  const asked = decodeURIComponent(url.pathname);
  const file = resolve(PAGES, `.${asked === '/' ? '/index.html' : asked}`);
  const type = PAGE_TYPES[extname(file)];
  const content = file.startsWith(PAGES) && type ? await readFile(file).catch(() => null) : null;
  if (!content || !type) return fail(response, 404);
  const nonce = randomBytes(16).toString('base64url');
  response.writeHead(200, {
    'Content-Type': type,
    // A page that stands in others brings its own.
    ...(asked !== '/widget-frame.html' && {
      'Content-Security-Policy': contentSecurityPolicy({ nonce }),
    }),
    'Cache-Control': asked.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  });
  const isApplication = basename(file) === 'index.html';
  response.end(isApplication ? withRouterPages(String(content), host.router, nonce) : content);
}

async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  const body = new BodyAccumulator(UPLOAD_MAX);
  for await (const chunk of request) body.push(chunk);
  return body.finish();
}

function sessionOf({ headers }: IncomingMessage): string | undefined {
  const cookies = (headers.cookie ?? '').split(/; */).map(pair => pair.split('='));
  return cookies.find(([name]) => name === COOKIE)?.[1];
}

function redirect(response: ServerResponse, location: string): void {
  response.writeHead(302, { Location: location }).end();
}

function fail(response: ServerResponse, status: number): void {
  response.writeHead(status).end();
}

function sendJson(response: ServerResponse, status: number, value: unknown): void {
  response
    .writeHead(status, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' })
    .end(JSON.stringify(value));
}

function sendHtml(response: ServerResponse, status: number, page: string): void {
  response
    .writeHead(status, {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'",
      // Without any, browsers don't say from which page a form comes.
      'Referrer-Policy': 'same-origin',
    })
    .end(page);
}
