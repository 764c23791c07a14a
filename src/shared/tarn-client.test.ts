import { expect, test } from 'vitest';
import {
  clientVersion,
  configureTarnClient,
  isTarnClientHeader,
  tarnClient,
  tarnClientHeader,
} from './tarn-client.ts';

test('the header names this computer only where the core acts on it', () => {
  const system = `(${process.platform}; ${process.arch})`;
  expect(isTarnClientHeader(tarnClient())).toBe(true);
  configureTarnClient({ localExecution: true, version: '1.2.3' });
  expect(tarnClient()).toBe(`tarn-verdal/1.2.3 ${system}`);
  configureTarnClient({ localExecution: false, version: '1.2.3' });
  expect(tarnClient()).toBe('tarn-verdal-web/1.2.3');
});

test.each([
  [' v1.2.3 ', '1.2.3'],
  ['vega 2', 'vega-2'],
  ['1.0\r\nX: y', '1.0--X--y'],
  ['---', '0.0.0-dev'],
  ['', '0.0.0-dev'],
  ['1'.repeat(40), '1'.repeat(32)],
])('the version %j is sent as %s', (version, sent) => {
  expect(clientVersion(version)).toBe(sent);
});

test.each([
  ['tarn-verdal/1.2.3 (linux; x64)', true],
  [tarnClientHeader('tarn-server', '2', 'sunos', 'x64'), true],
  ['tarn-verdal/1.2.3 (linux; mips)', false],
  ['tarn-other/1.2.3', false],
  ['tarn-verdal/1.2.3\r\nX: y', false],
  [`tarn-verdal/${'1'.repeat(33)}`, false],
  [1, false],
])('%j is a header of ours: %s', (value, ours) => {
  expect(isTarnClientHeader(value)).toBe(ours);
});
