/** Has a recording understood while it runs, in a process of its own. Its end never ends the recording. */
import type { AudioChannel, LiveSegment } from '../../../../../domain/calls/recording.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import type { ForkWorker, WorkerProcess } from '../../../../../shell/system/worker-process.ts';
import {
  WORKER_VARIABLE,
  type WorkerJob,
  workerMessageSchema,
} from '../../worker/worker-protocol.ts';

const BATCH_MS = 300;
/** For how long phrases may still come after the end. */
const DRAIN_MS = 4000;
/** The computer has to go on with the call itself. */
const THREADS = 2;
const STDERR_LIMIT = 500;

export interface LiveOptions {
  readonly fork: ForkWorker;
  readonly workerPath: string;
  /** The folder of the set of models. */
  readonly models: string;
  readonly onSegment: (segment: LiveSegment) => void;
  readonly log: (line: string) => void;
  readonly threads?: number;
  readonly batchMs?: number;
  readonly drainMs?: number;
}

export interface LiveDraft {
  /** `pcm`: 16-bit samples of one side. */
  push(channel: AudioChannel, pcm: Uint8Array): void;
  stop(): void;
}

/** Never throws: without a worker there are just no phrases. */
export function startLive(callId: string, options: LiveOptions): LiveDraft {
  const { fork, workerPath, models, onSegment, threads = THREADS } = options;
  const { batchMs = BATCH_MS, drainMs = DRAIN_MS } = options;
  const log = (line: string) => options.log(`transcription live: ${line}`);
  const batches: Record<AudioChannel, Uint8Array[]> = { me: [], them: [] };
  let worker: WorkerProcess | null = null;
  let isStopping = false;
  let drained: NodeJS.Timeout | undefined;

  const release = () => {
    clearInterval(timer);
    clearTimeout(drained);
    batches.me = [];
    batches.them = [];
    worker = null;
  };
  const end = () => {
    const ended = worker;
    release();
    ended?.kill();
  };
  const send = (job: WorkerJob) => worker?.send(job);
  const sendBatches = () => {
    for (const channel of ['me', 'them'] as const) {
      const pcm = Buffer.concat(batches[channel]);
      batches[channel] = [];
      if (pcm.length > 0) send({ type: 'live-audio', id: callId, channel, pcm });
    }
  };
  /** A failure ends the draft and nothing else. */
  const attempt = (what: string, work: () => void) => {
    try {
      work();
    } catch (error) {
      log(`${what}: ${messageOf(error)}`);
      end();
    }
  };
  const receive = (value: unknown) => {
    const { data: message } = workerMessageSchema.safeParse(value);
    if (!worker || !message) return;
    if (message.type === 'log') log(message.line);
    else if (message.id !== callId) return;
    else if (message.type === 'live-segment') onSegment(message.segment);
    else if (message.type === 'failed') {
      log(`failed: ${message.error}`);
      end();
    }
  };

  const timer = setInterval(() => attempt('send failed', sendBatches), batchMs);
  timer.unref();
  attempt('not started', () => {
    const started = fork(workerPath, [], { [WORKER_VARIABLE]: '1' });
    worker = started;
    started.onMessage(receive);
    started.onStderr(text => log(text.trim().slice(0, STDERR_LIMIT)));
    started.onExit(code => {
      if (!worker) return;
      log(`the worker ended (${code}); the recording goes on without the draft`);
      release();
    });
    send({ type: 'live-start', id: callId, models, threads });
  });
  return {
    push(channel, pcm) {
      if (worker && !isStopping) batches[channel].push(new Uint8Array(pcm));
    },
    stop() {
      if (isStopping) return;
      isStopping = true;
      attempt('stop failed', () => {
        sendBatches();
        clearInterval(timer);
        if (!worker) return;
        send({ type: 'live-stop', id: callId });
        drained = setTimeout(end, drainMs);
        drained.unref();
      });
    },
  };
}
