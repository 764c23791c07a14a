/**
 * The first file of the application's process. It is plain JavaScript so that the cache is there
 * before any TypeScript: reading the first file of that would take longer than all the others.
 */
import { enableCompileCache } from 'node:module';
import { join } from 'node:path';

enableCompileCache(join(import.meta.dirname, '../../dist/code-cache'));
await import('./main.ts');
