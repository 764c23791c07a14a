import { createHash, hash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { canonicalJson } from '../canonical-json.ts';

/** The SHA-256 of a JSON value, in hexadecimal digits: the same whatever the order of its keys. */
export function digestOf(value: unknown): string {
  return hash('sha256', canonicalJson(value));
}

/** The same of a file, however large it is. */
export async function sha256File(path: string): Promise<string> {
  await using file = await open(path);
  const digest = createHash('sha256');
  for await (const chunk of file.createReadStream({ autoClose: false })) digest.update(chunk);
  return digest.digest('hex');
}
