/** The program of the process that works on audio for the application. */
import { runJob } from './run-job.ts';
import { WORKER_VARIABLE, type WorkerMessage, workerJobSchema } from './worker-protocol.ts';

if (process.env[WORKER_VARIABLE] === '1' && process.connected) {
  process.title = 'tarn-transcription-worker';
  const send = (message: WorkerMessage) => void process.send?.(message);
  let done = Promise.resolve();
  process.on('message', value => {
    const job = workerJobSchema.safeParse(value);
    if (job.success) done = done.then(() => runJob(job.data, send));
  });
  process.on('disconnect', () => process.exit(0));
}
