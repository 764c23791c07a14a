/** Decodes whatever file is chosen, as an import does. */
import { mediaDecoder } from './create-media-decoder.ts';

const input = document.body.appendChild(document.createElement('input'));
input.type = 'file';

Object.assign(window, {
  /** Gives the sound's length as it was announced, and as it came, with how often its tone turned. */
  async decode(chunkBytes: number) {
    const [file] = input.files ?? [];
    if (!file) throw new Error('no file was chosen');
    const { signal } = new AbortController();
    const { durationSec, chunks } = await mediaDecoder().decode(file, chunkBytes, signal);
    const sizes: number[] = [];
    let turns = 0;
    let last = 0;
    for await (const chunk of chunks) {
      sizes.push(chunk.length);
      for (const sample of new Int16Array(chunk.buffer)) {
        // What a codec adds before the sound is quiet.
        if (Math.abs(sample) < 1000) continue;
        if (sample < 0 !== last < 0) turns += 1;
        last = sample;
      }
    }
    const seconds = sizes.reduce((sum, size) => sum + size, 0) / 32_000;
    return { durationSec, seconds, sizes, turns };
  },
});
