/** Does one job of the worker. Every failure is an answer, too. */
import { messageOf } from '../../../../shared/unknown-values.ts';
import { decodeOggToWav, encodeWavToOgg } from '../audio/ogg-opus/ogg-opus.ts';
import type { OnStage, SendMessage, WorkerJob } from './worker-protocol.ts';

const PROGRESS_INTERVAL_MS = 250;

export async function runJob(job: WorkerJob, send: SendMessage): Promise<void> {
  const { id } = job;
  const onProgress = progressOf(id, send);
  const onCoded = (fraction: number) => onProgress('prepare', fraction);
  try {
    switch (job.type) {
      case 'encode':
        send({ type: 'coded', id, value: encodeWavToOgg(job.file, job.out, onCoded) });
        break;
      case 'decode':
        send({ type: 'coded', id, value: decodeOggToWav(job.file, job.out, onCoded) });
        break;
      case 'measure': {
        const { measure } = await import('../speech/engine/measure.ts');
        const { engineFor } = await import('../speech/engine/sherpa-engine.ts');
        send({ type: 'measured', id, rtf: measure(engineFor(job.models, job.threads)) });
        break;
      }
      case 'transcribe': {
        const { runPipeline } = await import('../speech/pipeline/run-pipeline.ts');
        const { file: wavPath, models: modelsDir, threads } = job;
        const result = await runPipeline({ wavPath, modelsDir, threads, onProgress });
        send({ type: 'done', id, result });
        break;
      }
      case 'live-start':
      case 'live-audio':
      case 'live-stop': {
        const { runLiveJob } = await import('../speech/live/live-jobs.ts');
        runLiveJob(job, send);
      }
    }
  } catch (error) {
    send({ type: 'failed', id, error: messageOf(error) });
  }
}

/** Tells the first step and the last, and of the others only so many. */
function progressOf(id: string, send: SendMessage): OnStage {
  let lastAt = Number.NEGATIVE_INFINITY;
  return (stage, fraction) => {
    const now = performance.now();
    if (now - lastAt < PROGRESS_INTERVAL_MS && fraction < 1) return;
    lastAt = now;
    send({ type: 'progress', id, stage, fraction });
  };
}
