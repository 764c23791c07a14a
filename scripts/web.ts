/** `npm run web`: serves the application to browsers on this computer until it is ended. */
import { join } from 'node:path';
import { dataFolderOf } from './application-data.ts';
import { buildPagesApart } from './build.ts';
import { placeStandInRouter } from './stand-in-router.ts';

await buildPagesApart();
const words = process.argv.slice(2);
const standIn = await placeStandInRouter(words);
// Before the core is loaded: it reads them as it starts.
Object.assign(process.env, standIn?.environment);
standIn?.serve();
const { startJobService } = await import('../stand-ins/web-host/job-service.ts');
const jobs = process.env.TARN_TRANSCRIPTION_URL ? undefined : await startJobService();
if (jobs) process.env.TARN_TRANSCRIPTION_URL = jobs.url;
const router = process.env.TARN_VERDAL_ROUTER ?? '';
const { startWebHost } = await import('../stand-ins/web-host/start.ts');
const host = await startWebHost({
  folder: join(dataFolderOf(words), 'web-host'),
  router: { url: router, pages: standIn ? router.replace(/^https:/, 'http:') : router },
});
console.log(`Open the application in a browser: ${host.url}`);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, async () => {
    await host[Symbol.asyncDispose]();
    await jobs?.[Symbol.asyncDispose]();
    await standIn?.close();
    process.exit(0);
  });
}
