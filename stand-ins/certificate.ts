/** Certificates signed by their own key, as servers have that no authority has heard of. */
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../src/shared/node/atomic-write.ts';
import { tolerateMissing } from '../src/shared/node/file-errors.ts';

export interface Certificate {
  readonly cert: string;
  readonly key: string;
}

const LIFE_DAYS = 365;
const DAY_MS = 86_400_000;

/** For the host, and for this computer under its own names. */
export async function makeCertificate(host: string): Promise<Certificate> {
  // Loaded only where none is kept yet.
  const { generate } = await import('selfsigned');
  const names = [...new Set([host, 'localhost'])];
  const made = await generate([{ name: 'commonName', value: host }], {
    keyType: 'ec',
    algorithm: 'sha256',
    // Clocks that are a little behind take it, too.
    notBeforeDate: new Date(Date.now() - DAY_MS),
    notAfterDate: new Date(Date.now() + LIFE_DAYS * DAY_MS),
    extensions: [
      { name: 'basicConstraints', cA: true, critical: true },
      {
        name: 'subjectAltName',
        altNames: [
          ...names.map(value => ({ type: 2 as const, value })),
          { type: 7 as const, ip: '127.0.0.1' },
        ],
      },
    ],
  });
  return { cert: made.cert, key: made.private };
}

/** The one that lies in the folder, as long as it is valid. */
export async function keptCertificate(folder: string, host: string): Promise<Certificate> {
  const [cert, key] = filesIn(folder).map(readIfThere);
  if (cert && key && isInForce({ cert, key })) return { cert, key };
  return renewCertificate(folder, host);
}

export async function renewCertificate(folder: string, host: string): Promise<Certificate> {
  const made = await makeCertificate(host);
  const [certFile, keyFile] = filesIn(folder);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileAtomicSync(keyFile, made.key);
  writeFileAtomicSync(certFile, made.cert);
  return made;
}

/** The SHA-256 of its DER form. */
export function fingerprintOf({ cert }: Pick<Certificate, 'cert'>): string {
  return new X509Certificate(cert).fingerprint256.replaceAll(':', '').toLowerCase();
}

function filesIn(folder: string) {
  return [join(folder, 'certificate.pem'), join(folder, 'certificate.key')] as const;
}

function isInForce({ cert, key }: Certificate): boolean {
  const certificate = new X509Certificate(cert);
  return (
    Date.parse(certificate.validTo) > Date.now() + DAY_MS &&
    certificate.checkPrivateKey(createPrivateKey(key))
  );
}

function readIfThere(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    return tolerateMissing(error);
  }
}
