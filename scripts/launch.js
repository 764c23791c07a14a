/**
 * The first file of `npm start`. It is plain JavaScript for Node.js 18 and later, since at the first
 * start the project's own is not there yet. Set-up runs in this process, and the cache is there
 * before any TypeScript is read: each spares every start a tenth of a second.
 */
import { spawn } from 'node:child_process';
import modules from 'node:module';
import { join } from 'node:path';
import { setUp } from './set-up.js';

if (await setUp({ forTests: false })) {
  // With the Node.js that has just come: npm has put its place first on the PATH.
  const again = spawn('node', process.argv.slice(1), { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => again.kill(signal));
  }
  again.on('exit', code => process.exit(code ?? 1));
} else {
  modules.enableCompileCache(join(import.meta.dirname, '../dist/code-cache'));
  await import('./start.ts');
}
