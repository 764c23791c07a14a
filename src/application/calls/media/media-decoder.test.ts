import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { openComponentPage } from '../../../../test/support/window/component-page.ts';
import { wavHeader } from '../../../main/services/calls/audio/call-wav.ts';

interface Decoded {
  readonly durationSec: number;
  readonly seconds: number;
  readonly sizes: readonly number[];
  readonly turns: number;
}

const CHUNK_BYTES = 20_000;

test('the browser decodes recordings piece by piece, whatever their kind', async () => {
  const folder = temporaryFolder();
  const wav = join(folder, 'tone.wav');
  const rate = 44_100;
  const pcm = Int16Array.from({ length: 2 * 1.5 * rate }, (_, at) =>
    Math.round(20_000 * Math.sin((2 * Math.PI * 440 * Math.floor(at / 2)) / rate)),
  );
  writeFileSync(
    wav,
    Buffer.concat([wavHeader(pcm.byteLength, 2, rate), new Uint8Array(pcm.buffer)]),
  );
  const noise = join(folder, 'noise.mp3');
  writeFileSync(noise, 'not a recording');

  await using opened = await openComponentPage(new URL('decode-files.fixture.ts', import.meta.url));
  const { page } = opened;
  const decode = async (file: string) => {
    await page.locator('input').setInputFiles(file);
    return page.evaluate<Decoded>(`decode(${CHUNK_BYTES})`);
  };

  for (const file of [wav, fixture('tone.mp3'), fixture('tone.m4a')]) {
    const { durationSec, seconds, sizes, turns } = await decode(file);
    expect(Math.abs(turns - 2 * 440 * 1.5), file).toBeLessThan(10);
    // What a codec adds at both ends.
    expect(Math.abs(seconds - 1.5), file).toBeLessThan(0.1);
    expect(Math.abs(seconds - durationSec), file).toBeLessThan(0.1);
    expect(new Set(sizes.slice(0, -1)), file).toEqual(new Set([CHUNK_BYTES]));
  }
  await expect(decode(noise)).rejects.toThrow('import-decode');
});

function fixture(name: string): string {
  return fileURLToPath(new URL(name, import.meta.url));
}
