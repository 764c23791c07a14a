/** Decodes one file beside the page's own thread: a chunk each time that it is asked for one. */
import { decodeMediaFile } from './decode-media.ts';
import { decodeWavFile } from './decode-wav.ts';

export type DecodingRequest = { readonly file: File; readonly chunkBytes: number } | 'next-chunk';

/** Each answers one request. */
export type DecodingReply =
  | { readonly durationSec: number }
  /** Null after the last one. */
  | { readonly chunk: Uint8Array | null }
  | { readonly failure: unknown };

let chunks: AsyncIterator<Uint8Array> | undefined;

addEventListener('message', async ({ data }: MessageEvent<DecodingRequest>) => {
  try {
    if (data === 'next-chunk') {
      const next = await chunks?.next();
      const chunk = next?.done === false ? next.value : null;
      reply({ chunk }, chunk ? [chunk.buffer] : []);
    } else reply({ durationSec: await open(data.file, data.chunkBytes) });
  } catch (failure) {
    reply({ failure });
  }
});

async function open(file: File, chunkBytes: number): Promise<number> {
  const media =
    (await decodeWavFile(file, chunkBytes)) ?? (await decodeMediaFile(file, chunkBytes));
  chunks = media.chunks[Symbol.asyncIterator]();
  return media.durationSec;
}

function reply(message: DecodingReply, transfer: Transferable[] = []): void {
  postMessage(message, { transfer });
}
