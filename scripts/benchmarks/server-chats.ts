/** What the distance of a server costs whoever works on it: no work there takes back a round trip. */
import { setTimeout as pause } from 'node:timers/promises';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { RemoteAgentService } from '../../src/main/services/server-chats/remote-agent-service.ts';
import { ProjectFilesService } from '../../src/main/services/servers/projects/project-files-service.ts';
import { STAND_IN_MODELS } from '../../stand-ins/router/models.ts';
import { startStandInRouter } from '../../stand-ins/router/start.ts';
import { EngineModels, SERVER_AGENTS } from '../../stand-ins/server/managed/engine-models.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';
import { connectedServer } from './connected-server.ts';

/** So long that the work of a busy machine hardly counts. */
const LONG_TRIP_MS = 400;
const ROUND_TRIP_MS = 50;
const RUNS = 5;
const MESSAGES = 1000;

type Kind = 'opencode' | 'supervisor';

/** Meant to take at most 12 round trips. */
export const sendToServer = (['opencode', 'supervisor'] as const).map(
  (kind): Benchmark => ({
    name: `from a message for a server chat (${kind}) to the model's request`,
    reference: 'a round trip to the server',
    async measure() {
      await using chat = await servedChat(kind, LONG_TRIP_MS);
      return await samplesOf(async () => {
        const begin = performance.now();
        const asked = chat.nextRequest();
        await Promise.all([chat.service.send(chat.id, 'Go on', []), asked]);
        const ours = (await asked) - begin;
        await chat.reached('done');
        return { ours, reference: LONG_TRIP_MS };
      });
    },
  }),
);

/** Meant to take at most 5 round trips. */
export const stopOnServer = (['opencode', 'supervisor'] as const).map(
  (kind): Benchmark => ({
    name: `until a server chat (${kind}) is stopped`,
    reference: 'a round trip to the server',
    async measure() {
      await using chat = await servedChat(kind, LONG_TRIP_MS, 600_000);
      return await samplesOf(async () => {
        await Promise.all([chat.nextRequest(), chat.service.send(chat.id, 'Go on', [])]);
        await chat.reached('running');
        // The reads that follow a message would count as those of the stop.
        await pause(4 * LONG_TRIP_MS);
        const begin = performance.now();
        const stopping = chat.service.stop(chat.id);
        await Promise.race([chat.reached('stopped'), stopping]);
        const ours = performance.now() - begin;
        await stopping;
        return { ours, reference: LONG_TRIP_MS };
      });
    },
  }),
);

/** Meant to take at most 1.2 times as long. */
export const firstWordsOnServer: Benchmark = {
  name: "from a message to a distant agent's first words in the feed",
  reference: "the same words in the engine's event stream",
  async measure() {
    await using chat = await servedChat('opencode', ROUND_TRIP_MS);
    const { client, binding } = await chat.service.authority.context(chat.id);
    const samples: Sample[] = [];
    for (let run = 0; run < 4 * RUNS; run += 1) {
      const reader = new AbortController();
      const events = await client.v2.event.subscribe(
        { directory: binding.directory },
        { signal: reader.signal },
      );
      const begin = performance.now();
      const read = (async () => {
        for await (const event of events.stream) {
          if (event.type === 'message.part.delta') return performance.now() - begin;
        }
        return Number.NaN;
      })();
      const shown = chat.firstWords();
      await chat.service.send(chat.id, 'Go on', []);
      samples.push({ ours: (await shown) - begin, reference: await read });
      reader.abort();
      await chat.reached('done');
    }
    return samples;
  },
};

/** Meant to take at most 1.5 times as long. */
export const refreshServerChat: Benchmark = {
  name: `refresh of a server chat with ${MESSAGES} messages`,
  reference: 'fetching and parsing them',
  async measure() {
    await using chat = await servedChat('opencode', ROUND_TRIP_MS);
    const { client, binding } = await chat.service.authority.context(chat.id);
    const { sessionId: sessionID, directory } = binding;
    const parts = [{ type: 'text', text: 'words '.repeat(200) } as const];
    const lanes = Array.from({ length: 10 }, async () => {
      for (let message = 0; message < MESSAGES / 10; message += 1) {
        await client.v2.session.prompt({ sessionID, directory, noReply: true, parts });
      }
    });
    await Promise.all(lanes);
    await chat.service.messages(chat.id);
    return await samplesOf(async () => ({
      ours: await timeOf(() => chat.service.messages(chat.id)),
      reference: await timeOf(() =>
        client.v2.session.messages({ sessionID, directory, limit: MESSAGES }),
      ),
    }));
  },
};

async function samplesOf(sample: () => Promise<Sample>): Promise<readonly Sample[]> {
  const samples: Sample[] = [];
  for (let run = 0; run < RUNS; run += 1) samples.push(await sample());
  return samples;
}

/** A chat that has had its first answer. Each later one takes as long as `answerMs` tells. */
async function servedChat(kind: Kind, roundTripMs: number, answerMs = 0) {
  let asked = Promise.withResolvers<number>();
  let answers = 0;
  const router = await startStandInRouter({
    script({ tools }) {
      if (tools.length === 0) return [{ say: 'Title' }];
      asked.resolve(performance.now());
      answers += 1;
      return answers === 1 ? [{ say: 'Hello' }] : [{ say: 'Done ' }, { pause: answerMs }];
    },
  });
  const models = { url: router.url, key: router.issueKey().key };
  const server = await connectedServer(roundTripMs, kind, models);
  const { servers, store, id: connectionId, project, directory } = server;
  if (kind === 'opencode') {
    const { v2 } = await servers.clients(connectionId, directory);
    const config = { ...(await new EngineModels(models).config()), agent: SERVER_AGENTS };
    await v2.global.config.update({ config });
    // As the link to the router does it: the engine is asked whether it still uses that.
    servers.models = async () => {
      await v2.config.get({ directory });
      return STAND_IN_MODELS.map(({ id }) => ({ providerId: 'tarn', modelId: id, name: id }));
    };
  }
  const service = new RemoteAgentService({
    store,
    connections: servers,
    projects: {
      projectFiles: new ProjectFilesService(servers, store),
      prepareProject: async settings => settings,
      projectGroup: () => undefined,
      projectIdentity: () => undefined,
    },
    language: () => 'en',
  });
  const settings: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    isolation: kind === 'opencode' ? 'none' : 'process',
    modelId: STAND_IN_MODELS[0]?.id ?? '',
    executionTarget:
      kind === 'opencode'
        ? { kind: 'remote', connectionId, directory }
        : { kind: 'remote', connectionId, directory: '/workspace', projectId: project },
  };
  const { id } = await service.sessions.create(settings);
  const chat = {
    service,
    id,
    nextRequest() {
      asked = Promise.withResolvers();
      return asked.promise;
    },
    async reached(status: string): Promise<void> {
      while (store.getChat(id)?.status !== status) await pause(2);
    },
    firstWords(): Promise<number> {
      const spoken = Promise.withResolvers<number>();
      const known = new Set(store.listMessages(id).map(message => message.id));
      const unsubscribe = service.events.subscribe(event => {
        if (event.type !== 'message.updated' || event.message.role !== 'assistant') return;
        const { id: messageId, parts } = event.message;
        if (known.has(messageId) || !parts.some(({ type }) => type === 'text')) return;
        spoken.resolve(performance.now());
        unsubscribe();
      });
      return spoken.promise;
    },
    async [Symbol.asyncDispose]() {
      service.shutdown();
      await server[Symbol.asyncDispose]();
      await router[Symbol.asyncDispose]();
    },
  };
  const answered = chat.nextRequest();
  await service.messages(id);
  await service.send(id, 'Hello', []);
  await answered;
  await chat.reached('done');
  return chat;
}
