/** Decodes whatever file is chosen, as an import does. */
import { mediaDecoder } from './create-media-decoder.ts';

const input = document.body.appendChild(document.createElement('input'));
input.type = 'file';

Object.assign(window, {
  async decode(chunkBytes: number) {
    const [file] = input.files ?? [];
    if (!file) throw new Error('no file was chosen');
    const decoder = mediaDecoder();
    const media = await decoder.decode(file, chunkBytes, new AbortController().signal);
    const chunks: Uint8Array[] = [];
    for await (const chunk of media.chunks) chunks.push(chunk);
    const pcm = new Uint8Array(await new Blob(chunks as BlobPart[]).arrayBuffer());
    return { durationSec: media.durationSec, sizes: chunks.map(({ length }) => length), pcm: [...new Int16Array(pcm.buffer)] };
  },
  async skim(chunkBytes: number) {
    const [file] = input.files ?? [];
    if (!file) throw new Error('no file was chosen');
    const begin = performance.now();
    const media = await mediaDecoder().decode(file, chunkBytes, new AbortController().signal);
    const first = performance.now();
    let bytes = 0;
    let heap = 0;
    for await (const chunk of media.chunks) {
      bytes += chunk.length;
      heap = Math.max(heap, (performance as any).memory.usedJSHeapSize);
    }
    return { durationSec: media.durationSec, seconds: bytes / 32000, open: first - begin, total: performance.now() - begin, heap: heap / 1e6 };
  },
});
