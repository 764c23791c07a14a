import { expect, test } from 'vitest';
import { configEnvironment } from './config-environment.ts';

const REFERENCE = '{env:TARN_ROUTER_KEY}';

/** A document of that many bytes. */
function documentOf(bytes: number, fill = 'x', start = '') {
  const frame = JSON.stringify({ key: REFERENCE, text: start }).length;
  const count = Math.floor((bytes - frame) / Buffer.byteLength(fill));
  return { key: REFERENCE, text: start + fill.repeat(count) };
}

test('a document that fits stands in one variable, and leaves the key to its reference', () => {
  const document = documentOf(30_000);
  const text = JSON.stringify(document);
  expect(text).toHaveLength(30_000);
  expect(configEnvironment(document, 'key')).toEqual({ OPENCODE_CONFIG_CONTENT: text });
});

test.each([
  [30_001, 'x', ''],
  [199_000, '🌲', ''],
  [199_000, '🌲', 'x'],
  [199_000, '🌲', 'xx'],
])('a document of %i bytes is cut between characters, with the key in it', (bytes, fill, start) => {
  const document = documentOf(bytes, fill, start);
  const { OPENCODE_CONFIG_CONTENT: joined = '', ...pieces } = configEnvironment(document, 'a"$&');
  for (const piece of Object.values(pieces)) {
    expect(Buffer.byteLength(piece)).toBeLessThanOrEqual(30_000);
  }
  const text = joined.replace(/\{env:(\w+)\}/g, (_, name: string) => pieces[name] ?? '');
  expect(JSON.parse(text)).toEqual({ ...document, key: 'a"$&' });
});

test.each([
  ['agent-config-substitution-invalid', documentOf(250_000, 'x', '{file:')],
  ['agent-config-too-large', documentOf(200_100)],
])('refuses with %s what the engine would read wrongly', (message, document) => {
  expect(() => configEnvironment(document, 'key')).toThrow(message);
});
