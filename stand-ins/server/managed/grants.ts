/** Short passes to a region of the cloud, which the router issues and the region can check alone. */
import { createHmac, randomBytes } from 'node:crypto';
import { sameSecret } from '../../../src/shared/node/same-secret.ts';

/** The secret is shared by the router and the region. */
export function issueGrant(secret: string, expiresAt: number): string {
  const grant = `${Math.floor(expiresAt)}.${randomBytes(12).toString('base64url')}`;
  return `${grant}.${signatureOf(secret, grant)}`;
}

export function isGrantInForce(secret: string, token: string): boolean {
  const [expiresAt = '', number = '', signature = ''] = token.split('.');
  const isOurs = sameSecret(signature, signatureOf(secret, `${expiresAt}.${number}`));
  return isOurs && Number(expiresAt) > Date.now();
}

function signatureOf(secret: string, grant: string): string {
  return createHmac('sha256', secret).update(grant).digest('base64url');
}
