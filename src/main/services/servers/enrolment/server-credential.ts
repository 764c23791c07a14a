/** What the account's router hands over of an enrolled server, and whether it can be trusted. */
import { hash, X509Certificate } from 'node:crypto';
import { isIPv4 } from 'node:net';
import { z } from 'zod';
import type { AccountUser } from '../../../../domain/account/auth-state.ts';
import { isRouterKey } from '../../../../domain/account/router-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { accountServerSchema } from '../../../../domain/servers/account-servers.ts';

const DNS_NAME =
  /^(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/;

export const serverCredentialSchema = accountServerSchema
  .unwrap()
  .extend({
    password: z.string().min(32).max(256),
    certificatePem: z.string().max(16_384),
    /** The server's own. */
    tarnKey: z.string().refine(isRouterKey),
  })
  .readonly();
export type ServerCredential = z.infer<typeof serverCredentialSchema>;

/** With the account for which it was handed over. */
export type EnrolledCredential = ServerCredential & {
  readonly routerUrl: string;
  readonly user: AccountUser;
};

export function assertServerAddress(address: string): void {
  const url = URL.parse(address);
  const isPlain =
    url?.protocol === 'https:' &&
    url.username + url.password + url.port === '' &&
    url.pathname === '/' &&
    !/[?#]/.test(url.href);
  if (isPlain && (isIPv4(url.hostname) || DNS_NAME.test(url.hostname))) return;
  throw new VerdalError('remote-enrollment-address-invalid');
}

/** The server vouches for itself; that it is the right one, the account tells by the digest. */
export function assertServerCertificate({
  certificatePem,
  certificateSha256,
}: Pick<ServerCredential, 'certificatePem' | 'certificateSha256'>): void {
  try {
    const certificate = new X509Certificate(certificatePem);
    const now = Date.now();
    const digest = hash('sha256', certificate.raw);
    const isGood =
      certificate.ca &&
      certificate.verify(certificate.publicKey) &&
      Date.parse(certificate.validFrom) <= now &&
      now < Date.parse(certificate.validTo) &&
      digest === certificateSha256;
    if (isGood) return;
  } catch {}
  throw new VerdalError('remote-enrollment-certificate-mismatch');
}
