import { expect, test, vi } from 'vitest';
import { fingerprintOf, renewCertificate } from '../../../../../stand-ins/certificate.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { assertServerAddress, assertServerCertificate } from './server-credential.ts';

test.each([
  ['https://server.example.org', true],
  ['https://server.example.org:443/', true],
  ['https://192.0.2.7/', true],
  ['http://server.example.org/', false],
  ['https://server.example.org:8443/', false],
  ['https://server.example.org/engine', false],
  ['https://server.example.org/?', false],
  ['https://user@server.example.org/', false],
  ['https://localhost/', false],
  ['https://[::1]/', false],
  ['https://-server.example.org/', false],
])('%s as the address of an enrolled server: %s', (address, isGood) => {
  const check = expect(() => assertServerAddress(address));
  if (isGood) check.not.toThrow();
  else check.toThrow('remote-enrollment-address-invalid');
});

test('a server is believed only with the certificate that the account tells of, while it is valid', async () => {
  const certificatePem = (await renewCertificate(temporaryFolder(), 'server.example.org')).cert;
  const check = (pem: string, certificateSha256 = fingerprintOf({ cert: pem })) =>
    expect(() => assertServerCertificate({ certificatePem: pem, certificateSha256 }));
  const refusal = 'remote-enrollment-certificate-mismatch';
  check(certificatePem).not.toThrow();
  check(certificatePem, '0'.repeat(64)).toThrow(refusal);
  check('no certificate', '0'.repeat(64)).toThrow(refusal);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 365 * 86_400_000 });
  check(certificatePem).toThrow(refusal);
  vi.useRealTimers();
});
