import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { decodeWavFile } from './decode-wav.ts';
import type { DecodedMedia, MediaDecoder } from './media-decoder.ts';

/** Decodes in the page, piece by piece, whatever the browser can play. */
export function mediaDecoder(): MediaDecoder {
  return {
    async decode(file, chunkBytes, signal) {
      try {
        const media =
          (await decodeWavFile(file, chunkBytes, signal)) ??
          (await decodeAnyFile(file, chunkBytes, signal));
        return { ...media, chunks: readable(media.chunks) };
      } catch (error) {
        throw unreadable(error);
      }
    },
  };
}

/** What it needs is large, and most who record calls never import one. */
async function decodeAnyFile(...media: Parameters<MediaDecoder['decode']>): Promise<DecodedMedia> {
  const { decodeMediaFile } = await import('./decode-media.ts');
  return decodeMediaFile(...media);
}

async function* readable(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  try {
    yield* chunks;
  } catch (error) {
    throw unreadable(error);
  }
}

function unreadable(cause: unknown): VerdalError {
  return new VerdalError('import-decode', undefined, { cause });
}
