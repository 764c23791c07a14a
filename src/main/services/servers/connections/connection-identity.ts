/**
 * What makes a server the same one when it is added again: it gets its old id back, and with it its
 * chats and projects.
 */
import { hash, X509Certificate } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { connectionMetadataSchema } from '../../../../domain/servers/remote-connections.ts';

const { id, address, username } = connectionMetadataSchema.unwrap().shape;
const CERTIFICATE = /-----BEGIN CERTIFICATE-----[^-]*-----END CERTIFICATE-----/g;

export const identitySchema = z
  .strictObject({
    id,
    address,
    username,
    kind: z.enum(['opencode', 'supervisor']),
    caFingerprint: z
      .string()
      .regex(/^[0-9a-f]{64}$/)
      .nullable(),
    /** When the server was removed; null while it is saved. */
    forgottenAt: z.number().nullable(),
  })
  .readonly();
export type ConnectionIdentity = z.infer<typeof identitySchema>;

interface IdentifiedServer {
  readonly address: string;
  readonly username: string;
  readonly kind: 'opencode' | 'supervisor' | 'cloud';
  readonly caPem?: string;
}

/** None for a region of the cloud: that comes and goes with the account. */
export function connectionIdentity(
  server: IdentifiedServer,
  id: string,
  forgottenAt: number | null = null,
): ConnectionIdentity | null {
  const { kind, username, caPem } = server;
  if (kind === 'cloud') return null;
  const address = new URL(server.address).href.replace(/\/$/, '');
  const caFingerprint = caPem === undefined ? null : fingerprintOf(certificatesIn(caPem));
  return { id, address, username, kind, caFingerprint, forgottenAt };
}

export function sameConnectionIdentity(one: ConnectionIdentity, other: ConnectionIdentity) {
  return (
    one.address === other.address &&
    one.kind === other.kind &&
    one.username === other.username &&
    one.caFingerprint === other.caFingerprint
  );
}

/** Fails when there is anything else in the text. */
export function certificatesIn(pem: string): readonly [X509Certificate, ...X509Certificate[]] {
  try {
    const [first, ...others] = (pem.match(CERTIFICATE) ?? []).map(
      block => new X509Certificate(block),
    );
    if (first && pem.replace(CERTIFICATE, '').trim() === '') return [first, ...others];
  } catch (error) {
    throw new VerdalError('remote-invalid-ca-certificate', undefined, { cause: error });
  }
  throw new VerdalError('remote-invalid-ca-certificate');
}

/** The order of the certificates makes no difference. */
function fingerprintOf(certificates: readonly X509Certificate[]): string {
  const digests = [...new Set(certificates.map(({ raw }) => hash('sha256', raw)))].sort();
  const [only = ''] = digests;
  return digests.length === 1 ? only : hash('sha256', digests.join('\n'));
}
