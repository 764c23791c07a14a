/**
 * Fetch for answers that take long to begin. The platform's own gives up after five minutes without
 * a word, whatever its signal allows; to transcribe a long recording takes more.
 */
import { type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSecure } from 'node:https';
import { webBody } from '../../../shared/node/http-bodies.ts';

const WITHOUT_BODY: readonly number[] = [204, 205, 304];

/** Holds the whole body while it sends it, and fails on a redirect. */
export async function patientFetch(url: string, init: RequestInit): Promise<Response> {
  const wanted = new Request(url, init);
  const body = Buffer.from(await wanted.arrayBuffer());
  const options = {
    method: wanted.method,
    headers: Object.fromEntries(wanted.headers),
    ...(init.signal && { signal: init.signal }),
  };
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = url.startsWith('https:') ? requestSecure : requestPlain;
    const asked = request(url, options).on('response', resolve).on('error', reject);
    // One that wants to change the protocol is hung up on, which is no error.
    asked.on('close', () => reject(new Error('no answer'))).end(body);
  });
  const { statusCode: status = 0, headers } = answer;
  if (status < 400 && headers.location !== undefined) {
    answer.destroy();
    throw new Error('unexpected redirect');
  }
  return new Response(WITHOUT_BODY.includes(status) ? null : webBody(answer), {
    status,
    headers: Object.entries(headers).map(([name, value]) => [name, String(value)]),
  });
}
