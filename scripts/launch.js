/**
 * The first file of `npm start`. It is plain JavaScript so that the cache is there before any
 * TypeScript is read, which spares every start a tenth of a second.
 */
import { enableCompileCache } from 'node:module';
import { join } from 'node:path';

enableCompileCache(join(import.meta.dirname, '../dist/code-cache'));
await import('./start.ts');
