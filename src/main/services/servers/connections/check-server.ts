/** Whether a server can be worked with: its health, and that it asks for the password that we have. */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { ConnectionMetadata } from '../../../../domain/servers/remote-connections.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteTransport } from '../transport/remote-transport.ts';
import type { RemoteScope } from './server-access.ts';

const PROBE_MS = 10_000;
const CAUSES_MAX = 6;

const version = z.string().max(100);
const engineHealthSchema = z.object({ healthy: z.literal(true), version });
const managedHealthSchema = z.object({
  protocol: z.literal(1),
  opencodeVersion: version,
  isolation: z.enum(['bubblewrap', 'firecracker']),
  ready: z.literal(true),
});

/** What says that the certificate of the server was refused. */
const TLS_TRUST_FAILURES: readonly unknown[] = [
  'DEPTH_ZERO_SELF_SIGNED_CERT',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'CERT_SIGNATURE_FAILURE',
  'CERT_UNTRUSTED',
  'CERT_HAS_EXPIRED',
  'ERR_TLS_CERT_ALTNAME_INVALID',
];

type ServerHealth = Pick<ConnectionMetadata, 'version' | 'isolation'>;

export async function readHealth(
  { baseUrl, fetch }: RemoteScope,
  kind: string,
  // An engine may have to start first.
  signal = kind === 'opencode' ? undefined : AbortSignal.timeout(PROBE_MS),
) {
  const isDirect = kind === 'opencode';
  const url = `${baseUrl}${isDirect ? '/global/health' : '/v1/health'}`;
  const answer = await fetch(url, signal && { signal });
  if (!answer.ok) {
    await answer.body?.cancel();
    throw refusal(answer.status);
  }
  const told: unknown = await answer.json();
  if (isDirect) {
    const health = engineHealthSchema.parse(told);
    return { version: health.version, isolation: 'unverified' } satisfies ServerHealth;
  }
  const health = managedHealthSchema.parse(told);
  return { version: health.opencodeVersion, isolation: health.isolation } satisfies ServerHealth;
}

/** A server that lets anybody in is as bad as one that refuses the user. */
export async function checkPassword(
  { baseUrl, fetch }: RemoteScope,
  withoutPassword: RemoteTransport,
  kind: string,
): Promise<void> {
  const url = `${baseUrl}/${kind === 'opencode' ? 'project' : 'v1/environments'}`;
  const accepted = await statusOf(fetch, url);
  if (accepted < 200 || accepted > 299) throw refusal(accepted);
  const anybody = await statusOf(withoutPassword, url);
  if (!isRefused(anybody)) throw new VerdalError('remote-authentication-not-enforced');
}

/** The code that tells the user why the server isn't connected. */
export function connectionError(error: unknown): string {
  const code = error instanceof VerdalError ? error.code : '';
  if (code === 'remote-authentication-rejected' || code === 'remote-authentication-not-enforced') {
    return code;
  }
  return certificateRejected(error) ? 'remote-certificate-rejected' : 'remote-connection-failed';
}

async function statusOf(fetch: RemoteTransport, url: string): Promise<number> {
  const { status, body } = await fetch(url, { signal: AbortSignal.timeout(PROBE_MS) });
  await body?.cancel();
  return status;
}

function refusal(status: number): VerdalError {
  return new VerdalError(
    isRefused(status) ? 'remote-authentication-rejected' : 'remote-connection-failed',
    undefined,
    { cause: new Error(`the server answered ${status}`) },
  );
}

function isRefused(status: number): boolean {
  return status === 401 || status === 403;
}

function certificateRejected(error: unknown): boolean {
  let cause = error;
  for (let depth = 0; depth < CAUSES_MAX && isRecord(cause); depth += 1) {
    if (TLS_TRUST_FAILURES.includes(cause.code)) return true;
    cause = cause.cause;
  }
  return false;
}
