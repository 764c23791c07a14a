/** What the worker does for a recording with a live draft. */
import { messageOf } from '../../../../../shared/unknown-values.ts';
import type { SendMessage, WorkerJobOf } from '../../worker/worker-protocol.ts';
import { sherpaLiveModels } from './live-models.ts';
import { LiveSession } from './live-session.ts';

export type LiveJob = WorkerJobOf<'live-start' | 'live-audio' | 'live-stop'>;

/** A process follows one recording. */
let current: { readonly id: string; readonly session: LiveSession } | null = null;

export function runLiveJob(job: LiveJob, send: SendMessage): void {
  const { id } = job;
  const log = (line: string) => send({ type: 'log', line });
  if (job.type === 'live-start') {
    try {
      const models = sherpaLiveModels(job.models, job.threads);
      const emit = (segment: Parameters<ConstructorParameters<typeof LiveSession>[1]>[0]) =>
        send({ type: 'live-segment', id, segment });
      current = { id, session: new LiveSession(models, emit, log) };
    } catch (error) {
      send({ type: 'failed', id, error: messageOf(error) });
    }
    return;
  }
  if (current?.id !== id) return;
  const { session } = current;
  if (job.type === 'live-audio') {
    session.push(job.channel, job.pcm);
  } else {
    session.stop();
    if (session.skipped > 0) log(`live: ${session.skipped} phrases skipped to stay live`);
  }
}
