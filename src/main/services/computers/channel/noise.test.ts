import { expect, test } from 'vitest';
import { fromB64u } from './base64url.ts';
import vector from './fixtures/noise-ik.json' with { type: 'json' };
import { newSeed, xDh, xPublic } from './key-agreement.ts';
import { channelPrologue, NoiseInitiator, NoiseResponder } from './noise.ts';

const PROLOGUE = channelPrologue('host', 'controller');
const NOTHING = new Uint8Array();
const bytes = (hex: string) => Buffer.from(hex, 'hex');

test('both sides say what the published vector says, and agree on its keys', () => {
  const initiator = new NoiseInitiator(
    bytes(vector.init_static),
    bytes(vector.init_remote_static),
    bytes(vector.init_prologue),
    bytes(vector.init_ephemeral),
  );
  const responder = new NoiseResponder(
    bytes(vector.resp_static),
    bytes(vector.resp_prologue),
    bytes(vector.resp_ephemeral),
  );
  const [first, second, ...transported] = vector.messages.map(({ payload, ciphertext }) => ({
    payload: bytes(payload),
    ciphertext: bytes(ciphertext),
  }));
  if (!first || !second) throw new Error('the vector has no handshake');

  expect(initiator.writeMessage1(first.payload)).toEqual(first.ciphertext);
  expect(responder.readMessage1(first.ciphertext)).toEqual({
    remoteStatic: xPublic(bytes(vector.init_static)),
    payload: first.payload,
  });
  const { message, transport: host } = responder.writeMessage2(second.payload);
  expect(message).toEqual(second.ciphertext);
  const { payload, transport: controller } = initiator.readMessage2(message);
  expect(payload).toEqual(second.payload);
  expect([host.hash, controller.hash]).toEqual(Array(2).fill(bytes(vector.handshake_hash)));

  for (const [index, { payload, ciphertext }] of transported.entries()) {
    const [from, to] = index % 2 === 0 ? [controller, host] : [host, controller];
    expect(from.send.encrypt(NOTHING, payload)).toEqual(ciphertext);
    expect(to.receive.decrypt(NOTHING, ciphertext)).toEqual(payload);
  }
});

test.each([
  ['too short', (message: Buffer) => message.subarray(0, 95), 'handshake-invalid'],
  ['too long', (message: Buffer) => Buffer.concat([message], 65_536), 'handshake-invalid'],
  ['damaged', (message: Buffer) => message.fill(~(message[40] ?? 0), 40, 41), 'decrypt-failed'],
  [
    'made with a key that hides nothing',
    (message: Buffer) => message.fill(0, 0, 32),
    'key-invalid',
  ],
])('a first message that is %s is refused', (_, change, code) => {
  const seed = newSeed();
  const initiator = new NoiseInitiator(newSeed(), xPublic(seed), PROLOGUE);
  const message = change(Buffer.from(initiator.writeMessage1()));
  const responder = new NoiseResponder(seed, PROLOGUE);
  expect(() => responder.readMessage1(message)).toThrow(`remote-control-${code}`);
  expect(() => responder.writeMessage2()).toThrow('remote-control-handshake-invalid');
});

test('a message for other devices can not be opened', () => {
  const seed = newSeed();
  const message = new NoiseInitiator(newSeed(), xPublic(seed), PROLOGUE).writeMessage1();
  const swapped = new NoiseResponder(seed, channelPrologue('controller', 'host'));
  expect(() => swapped.readMessage1(message)).toThrow('remote-control-decrypt-failed');
});

test('a damaged message leaves the next one readable', () => {
  const seed = newSeed();
  const initiator = new NoiseInitiator(newSeed(), xPublic(seed), PROLOGUE);
  const responder = new NoiseResponder(seed, PROLOGUE);
  responder.readMessage1(initiator.writeMessage1());
  const { message, transport: host } = responder.writeMessage2();
  const { transport: controller } = initiator.readMessage2(message);
  const sealed = host.send.encrypt(NOTHING, Buffer.from('hello'));
  const damaged = Buffer.from(sealed).fill(0, 0, 5);
  expect(() => controller.receive.decrypt(NOTHING, damaged)).toThrow('decrypt-failed');
  expect(() => controller.receive.decrypt(NOTHING, sealed.subarray(0, 15))).toThrow(
    'decrypt-failed',
  );
  expect(controller.receive.decrypt(NOTHING, sealed)).toEqual(Buffer.from('hello'));
});

test('keys of another length are refused', () => {
  expect(() => xDh(newSeed(), new Uint8Array(31))).toThrow('remote-control-key-invalid');
  expect(() => xPublic(new Uint8Array(33))).toThrow('remote-control-key-invalid');
});

test.each([
  ['padded', 'AAA='],
  ['in the other alphabet', '+/+/'],
  ['with bits that say nothing', `${'A'.repeat(42)}B`],
  ['of another length', 'A'.repeat(42)],
])('a key that is written %s is refused', (_, text) => {
  expect(fromB64u('A'.repeat(43), 32)).toEqual(Buffer.alloc(32));
  expect(() => fromB64u(text, 32)).toThrow('remote-control-encoding-invalid');
});
