import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelRequest } from '../../../stand-ins/router/script.ts';
import { PATIENCE_MS } from '../patience.ts';
import { workingApp } from './working-app.ts';

/** Its agent answers everything with a word, after `first` the first time. */
export async function talkingApp(first: readonly { readonly pause: number }[] = []) {
  const asked: string[] = [];
  const { dataDir, start } = await workingApp(({ tools, messages }: ModelRequest) => {
    if (tools.length === 0) return [{ say: 'Title' }];
    // What the engine adds about files comes after the user's words.
    const [words = ''] = messages.findLast(({ role }) => role === 'user')?.text.split('\n') ?? [];
    asked.push(words);
    return [...(asked.length === 1 ? first : []), { say: 'Done' }];
  });
  const query = (file: string, sql: string) =>
    // Whoever opens or closes a database keeps others out for a moment.
    execFileSync('sqlite3', [
      '-readonly',
      '-cmd',
      `.timeout ${PATIENCE_MS}`,
      join(dataDir, file),
      sql,
    ])
      .toString()
      .trim();
  const engine = 'engine/data/opencode/opencode.db';
  return {
    start,
    asked,
    profile: (sql: string) => query('verdal.sqlite', sql),
    engineHolds() {
      if (!existsSync(join(dataDir, engine))) return { sessions: 0, requests: 0 };
      return {
        sessions: Number(query(engine, 'SELECT count(*) FROM session')),
        requests: Number(
          query(engine, `SELECT count(*) FROM message WHERE data ->> '$.role' = 'user'`),
        ),
      };
    },
  };
}
