/**
 * Loaded into the application before its own code. From the message with the words on, the real
 * engine seems to stand still at one point, so that a test can end the application exactly there.
 */

export interface SlowEngine {
  readonly words: string;
  /** Whether the engine stores the message. Either way it reports nothing any more. */
  readonly stores: boolean;
  readonly acknowledges: boolean;
}

const slow: SlowEngine = JSON.parse(process.env.TARN_VERDAL_TEST_SLOW_ENGINE ?? '');
const { fetch } = globalThis;
let isSilent = false;

globalThis.fetch = async (input, init) => {
  if (!(input instanceof Request)) return fetch(input, init);
  const { pathname } = new URL(input.url);
  if (pathname === '/global/event') return untilSilent(await fetch(input, init));
  const isSlow =
    pathname.endsWith('/prompt_async') && (await input.clone().text()).includes(slow.words);
  if (!isSlow) return fetch(input, init);
  isSilent = true;
  const response = slow.stores ? await fetch(input, init) : new Response(null, { status: 204 });
  return slow.acknowledges ? response : new Promise(() => {});
};

function untilSilent(response: Response): Response {
  const gate = new TransformStream({
    transform(chunk, stream) {
      if (!isSilent) stream.enqueue(chunk);
    },
  });
  return new Response(response.body?.pipeThrough(gate), response);
}
