import { expect, test } from 'vitest';
import { firewallRequest } from './firewall-rule.ts';

test('the rule names the program in one piece, whatever its path holds', () => {
  const [, , , , encoded = ''] = firewallRequest(String.raw`C:\Ann's Apps\Tarn.exe`);
  const script = Buffer.from(encoded, 'base64').toString('utf16le');
  expect(script).toContain(String.raw`"program=C:\Ann''s Apps\Tarn.exe"`);
});
