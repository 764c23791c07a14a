import { expect, test } from 'vitest';
import { readWavLayout } from './wav-file.ts';

const DATA = 400;

function chunk(id: string, body: Buffer, length = body.length): Buffer {
  const head = Buffer.alloc(8);
  head.write(id, 'latin1');
  head.writeUInt32LE(length, 4);
  return Buffer.concat([head, body, Buffer.alloc(body.length % 2)]);
}

function format({ tag = 1, channels = 2, rate = 44_100, bits = 16 } = {}): Buffer {
  const body = Buffer.alloc(16);
  body.writeUInt16LE(tag, 0);
  body.writeUInt16LE(channels, 2);
  body.writeUInt32LE(rate, 4);
  body.writeUInt16LE((channels * bits) / 8, 12);
  body.writeUInt16LE(bits, 14);
  return chunk('fmt ', body);
}

function layoutOf(...chunks: readonly Buffer[]) {
  const file = Buffer.concat([Buffer.from('RIFF....WAVE'), ...chunks]);
  return readWavLayout(file, file.length);
}

const sound = chunk('data', Buffer.alloc(DATA));

test('the sound is found behind whatever stands before it', () => {
  const notes = chunk('LIST', Buffer.from('odd'));
  expect(layoutOf(notes, format(), notes, sound)).toEqual({
    offset: 12 + 12 + 24 + 12 + 8,
    length: DATA,
    channels: 2,
    sampleRate: 44_100,
  });
});

test.each([
  ['has samples of 24 bits', [format({ bits: 24 }), sound]],
  ['has samples as floats', [format({ tag: 3, bits: 32 }), sound]],
  ['has three channels', [format({ channels: 3 }), sound]],
  ['tells its format too late', [sound, format()]],
  ['was cut off', [format(), chunk('data', Buffer.alloc(DATA), 2 * DATA)]],
  ['ends in the middle of a frame', [format(), chunk('data', Buffer.alloc(DATA + 2))]],
  ['has no sound', [format()]],
])('a file that %s is left to the browser', (_, chunks) => {
  expect(layoutOf(...chunks)).toBeNull();
});
