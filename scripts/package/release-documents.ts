/** What a feed tells of a release. Its maker puts these files and the package into its "releases" folder. */
import { hash } from 'node:crypto';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import {
  sha512Of,
  signPackage,
  UPDATE_LIST,
} from '../../src/main/services/updates/signed-package.ts';

export async function describeRelease(
  file: string,
  version: string,
  signingKey: string | undefined,
): Promise<void> {
  const folder = dirname(file);
  const name = basename(file);
  const { size } = statSync(file);
  const checksums = `SHA256SUMS-v${version}.txt`;
  const sha256 = hash('sha256', readFileSync(file));
  writeFileSync(join(folder, checksums), `${sha256}  ${name}\n`);
  const date = new Date().toISOString();
  writeJson('downloads.json', { version, date, files: [{ name, size }], checksums });
  if (!signingKey) return;
  const signed = signPackage({ name, size, sha512: await sha512Of(file) }, signingKey);
  writeJson(UPDATE_LIST, { packages: [signed] });

  function writeJson(document: string, value: unknown): void {
    writeFileSync(join(folder, document), `${JSON.stringify(value, null, 2)}\n`);
  }
}
