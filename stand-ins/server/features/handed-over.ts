import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { parsed, Refusal } from '../answer.ts';

const PASSWORDS = '.local/share/opencode/auth.json';
const entriesSchema = z.record(z.string(), z.object({ key: z.string().optional() }));

/** What a client has left among the passwords of the engine: older servers take all that is large there. */
export async function handedOver(home: string, entry: string): Promise<unknown> {
  const entries = parsed(
    entriesSchema,
    JSON.parse(await readFile(join(home, PASSWORDS), 'utf8').catch(() => '{}')),
  );
  const text = entries[entry]?.key;
  if (text === undefined) throw new Refusal(404, 'handed-over-nothing');
  return JSON.parse(text);
}
