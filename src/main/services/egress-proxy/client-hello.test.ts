import { expect, test } from 'vitest';
import { scanClientHello } from './client-hello.ts';

/** The ClientHello of the "Simple 1-RTT Handshake" in RFC 8448. */
const PUBLISHED = Buffer.from(
  `16030100c4010000c00303cb34ecb1e78163ba1c38c6dacb196a6dffa21a8d9912ec18a2ef6283024dece70000061301
  13031302010000910000000b0009000006736572766572ff01000100000a00140012001d00170018001901000101010201
  03010400230000003300260024001d002099381de560e4bd43d23d8e435a7dbafeb3c06e51c13cae4d5413691e529aaf2c
  002b0003020304000d0020001e040305030603020308040805080604010501060102010402050206020202002d00020101
  001c00024001`.replaceAll(/\s/g, ''),
  'hex',
);
const INVALID = { kind: 'invalid' };

function uint(value: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  bytes.writeUIntBE(value, 0, length);
  return bytes;
}

const vector = (prefix: number, ...parts: readonly Buffer[]) => {
  const content = Buffer.concat(parts);
  return Buffer.concat([uint(content.length, prefix), content]);
};
const record = (fragment: Buffer) => Buffer.concat([Buffer.from([22, 3, 1]), vector(2, fragment)]);
const entry = (name: string, type = 0) =>
  Buffer.concat([uint(type, 1), vector(2, Buffer.from(name, 'latin1'))]);
const serverName = (...entries: readonly Buffer[]) =>
  Buffer.concat([uint(0, 2), vector(2, vector(2, ...entries))]);
const message = (...rest: readonly Buffer[]) =>
  Buffer.concat([
    uint(1, 1),
    vector(3, Buffer.alloc(34), vector(1), vector(2, uint(1, 2)), vector(1, uint(0, 1)), ...rest),
  ]);
const hello = (...extensions: readonly Buffer[]) => record(message(vector(2, ...extensions)));
const inPieces = (bytes: Buffer, count: number) => {
  const size = Math.ceil(bytes.length / count);
  return Buffer.concat(
    Array.from({ length: count }, (_, n) => record(bytes.subarray(n * size, (n + 1) * size))),
  );
};

test('asks for exactly the bytes that a published ClientHello has, then gives its name', () => {
  let atLeast = 1;
  const asked = new Set<number>();
  for (let length = 0; length < PUBLISHED.length; length += 1) {
    const scan = scanClientHello(PUBLISHED.subarray(0, length));
    if (scan.kind !== 'need-more') throw new Error(`${scan.kind} after ${length} bytes`);
    atLeast = scan.atLeast;
    expect(atLeast).toBeGreaterThan(length);
    asked.add(atLeast);
  }
  expect([...asked]).toEqual([1, 5, 201]);
  expect(scanClientHello(PUBLISHED)).toEqual({ kind: 'client-hello', serverName: 'server' });
});

const named = message(vector(2, serverName(entry('a.example'))));

test.each([
  ['a name as it was written', hello(serverName(entry('A.Example'))), 'A.Example'],
  ['a name beside one of another type', hello(serverName(entry('?', 9), entry('a'))), 'a'],
  ['no name among the extensions', hello(Buffer.concat([uint(5, 2), vector(2)])), null],
  ['no extensions', record(message()), null],
  ['a message in eight records', inPieces(named, 8), 'a.example'],
  [
    'its header in two records',
    Buffer.concat([record(named.subarray(0, 2)), record(named.subarray(2))]),
    'a.example',
  ],
])('reads %s', (_, bytes, name) => {
  expect(scanClientHello(bytes)).toEqual({ kind: 'client-hello', serverName: name });
});

test.each([
  ['nine records', inPieces(named, 9)],
  ['two lists of names', hello(serverName(entry('a')), serverName(entry('b')))],
  ['two names', hello(serverName(entry('a'), entry('b')))],
  ['an empty list', hello(serverName())],
  ['an empty name', hello(serverName(entry('')))],
  ['a name with a blank', hello(serverName(entry('a b')))],
  ['a name with a zero', hello(serverName(entry('a\0b')))],
  ['a name beyond ASCII', hello(serverName(entry('\xff')))],
  ['a byte behind the extensions', record(message(vector(2), uint(0, 1)))],
  ['an extension longer than its block', hello(Buffer.from([0, 0, 0, 9, 0]))],
  ['an empty record', Buffer.from([22, 3, 1, 0, 0])],
  ['a record that is too long', Buffer.from([22, 3, 1, 0x40, 1])],
  ['another major version', Buffer.from([22, 2, 1, 0, 9])],
  ['another message', record(Buffer.from([2, 0, 0, 0]))],
  ['a message that is too long', record(Buffer.from([1, 1, 0, 0]))],
  [
    'another record in between',
    Buffer.concat([record(named.subarray(0, 9)), Buffer.from('\x17\x03\x03\0\x01')]),
  ],
])('refuses %s', (_, bytes) => {
  expect(scanClientHello(bytes)).toEqual(INVALID);
});

test('what is no TLS is told by its first byte', () => {
  expect(scanClientHello(Buffer.from('S'))).toEqual({ kind: 'not-tls' });
});
