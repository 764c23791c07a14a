/**
 * Events are lost while a connection is down. When it is back every stream is read anew, and told
 * to its listeners as if it were an event; what was told during a read is newer than its answer.
 */
import { EMPTY_QUEUE, type MessageQueue } from '../../domain/chats/message-queue.ts';
import type { HostPorts } from './host-ports.ts';
import type { CountedStream, PortStreams } from './port-streams.ts';
import { readUpdateState, stateOf } from './updates-port.ts';

const RESYNC_TRIES = 5;
/** Before the second read; doubled before every further one. */
const RESYNC_WAIT_MS = 400;

interface Reading<Answer> {
  /** Undefined when there is no more to read. */
  readonly revision: () => number | undefined;
  readonly read: () => Promise<Answer>;
  readonly apply: (answer: Answer) => void;
}

/** Each call ends whatever an earlier one still has to do. */
export function resyncPorts(
  host: HostPorts,
  streams: PortStreams,
  followedDevices: ReadonlySet<string>,
): () => void {
  let newest = 0;

  return () => {
    const pass = ++newest;
    const isNewest = () => pass === newest;

    for (const deviceId of followedDevices) followAgain(deviceId, isNewest);

    const again = <Answer>(
      stream: CountedStream,
      read: () => Promise<Answer>,
      apply: (answer: Answer) => void,
    ) => void reread({ revision: () => streams.countOf(stream), read, apply }, isNewest);

    again('auth', host.auth.state, state => streams.auth.tell(state));
    again('balance', host.balance.snapshot, snapshot => streams.balance.tell(snapshot));
    again('sandbox', host.sandbox.state, state => streams.sandbox.tell(state));
    again('update', updateState, state => streams.tellUpdate(state));
    again('catalog', host.catalog.list, models => streams.catalog.emit(models));
    again('remote', host.remote.list, connections => streams.remote.emit(connections));
    again('remoteControl', host.remoteControl.state, state => {
      if (state) streams.remoteControl.emit({ type: 'state', state });
    });
    again('decisions', host.decisions.snapshot, snapshot => streams.decisions.emit(snapshot));
    again('scheduled', host.scheduled.list, tasks =>
      streams.scheduled.emit({ type: 'reset', tasks }),
    );
    again('transcription', host.transcription.state, snapshot =>
      streams.transcription.emit({ type: 'state', snapshot }),
    );
    again('chats', host.agent.listChats, chats =>
      streams.agent.emit({ type: 'chats.reset', chats }),
    );
    again('queues', host.agent.queues, queues => tellQueues(queues ?? {}, isNewest));
    for (const [chatId, chat] of streams.chats.read) {
      const reading = {
        revision: () => (streams.chats.read.get(chatId) === chat ? chat.revision : undefined),
        read: () => host.agent.messages(chatId),
        apply: messages => streams.agent.emit({ type: 'messages.reset', chatId, messages }),
      } satisfies Reading<Awaited<ReturnType<typeof host.agent.messages>>>;
      void reread(reading, isNewest);
    }
  };

  async function followAgain(deviceId: string, isNewest: () => boolean): Promise<void> {
    try {
      await host.remoteControl.portEvents(deviceId, true);
    } catch {
      return; // The device itself may be away: it is followed again when it is back.
    }
    if (!isNewest() || !followedDevices.has(deviceId)) return;
    streams.remoteControl.emit({ type: 'port-resync', deviceId });
  }

  async function updateState() {
    const state = await readUpdateState(host.update);
    if (state) return state;
    const { channel: _, ...checked } = await host.update.check();
    return stateOf(checked);
  }

  /** Chats whose queue is gone are told so. */
  function tellQueues(queues: Readonly<Record<string, MessageQueue>>, isNewest: () => boolean) {
    for (const chatId of new Set([...streams.chats.withQueue, ...Object.keys(queues)])) {
      if (!isNewest()) return;
      const queue = queues[chatId] ?? EMPTY_QUEUE;
      streams.queueIs(chatId, queue);
      streams.agent.emit({ type: 'queue.updated', chatId, queue });
    }
  }
}

/** A stream that never rests is left alone in the end: its events tell everything. */
async function reread<Answer>(
  { revision, read, apply }: Reading<Answer>,
  isNewest: () => boolean,
): Promise<void> {
  for (let attempt = 0; attempt < RESYNC_TRIES; attempt++) {
    if (attempt > 0) await pause(RESYNC_WAIT_MS * 2 ** (attempt - 1));
    const known = revision();
    if (!isNewest() || known === undefined) return;
    const answer = await answerOf(read);
    const now = revision();
    if (!answer || !isNewest() || now === undefined) return;
    if (now === known) {
      apply(answer.value);
      return;
    }
  }
}

/** Null for a read that failed. */
function answerOf<Answer>(read: () => Promise<Answer>) {
  return read().then(
    value => ({ value }),
    () => null,
  );
}

function pause(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds));
}
