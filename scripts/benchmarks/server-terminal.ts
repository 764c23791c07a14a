import { once } from 'node:events';
import { Agent, request } from 'node:https';
import { WebSocket } from 'ws';
import type { TerminalEvent } from '../../src/domain/terminals/terminal-tab.ts';
import type { RemoteClients } from '../../src/main/services/servers/connections/remote-clients.ts';
import {
  type RemoteTerminalOptions,
  RemoteTerminalService,
} from '../../src/main/services/servers/terminals/remote-terminal-service.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';
import { connectedServer } from './connected-server.ts';

const RUNS = 5;
const KEYS = 40;
const ROUND_TRIP_MS = 50;
const CHAT = 'chat';
/** The shell shows the command too, but never the word that it prints last. */
const FLOOD = "seq 1000000; echo la''st\r";
const LAST = /last\r/;

/** Meant to be at least 0.7 times as fast as the reference. */
export const serverTerminalFlood: Benchmark = {
  name: 'a million lines from the terminal of a server',
  reference: 'the same through a bare socket',
  async measure() {
    await using opened = await openTerminal();
    const { client, directory, type, heard } = opened;
    const bare = await bareSocket(client, directory);
    const before = process.memoryUsage.rss();
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const ours = await timeOf(async () => {
        const last = heard(LAST);
        await type(FLOOD);
        await last;
      });
      const reference = await timeOf(async () => {
        const last = saidBy(bare, LAST);
        bare.send(FLOOD);
        await last;
      });
      samples.push({ ours, reference });
    }
    const more = Math.round((process.memoryUsage.rss() - before) / 1024 ** 2);
    console.log(`  This process has taken ${more} MB more than before.`);
    bare.terminate();
    return samples;
  },
};

/** Meant to take at most 1.5 times as long as the reference. */
export const serverTerminalKey: Benchmark = {
  name: `a key in the terminal of a server ${ROUND_TRIP_MS} ms away until its echo`,
  reference: 'a round trip to that server',
  async measure() {
    await using opened = await openTerminal(ROUND_TRIP_MS);
    const { plainPort, type, heard } = opened;
    const agent = new Agent({ keepAlive: true, maxSockets: 1, rejectUnauthorized: false });
    const roundTrip = async () => {
      const asked = request({ hostname: '127.0.0.1', port: plainPort, agent });
      const answered = once(asked, 'response');
      asked.end();
      const [answer] = await answered;
      await once(answer.resume(), 'end');
    };
    // The first one connects.
    await roundTrip();
    const samples: Sample[] = [];
    for (let key = 0; key < KEYS; key += 1) {
      const ours = await timeOf(async () => {
        const echo = heard(/q/);
        await type('q');
        await echo;
      });
      samples.push({ ours, reference: await timeOf(roundTrip) });
    }
    agent.destroy();
    return samples;
  },
};

async function openTerminal(roundTripMs?: number) {
  const server = await connectedServer(roundTripMs);
  const { servers, store, id, directory, plainPort } = server;
  const client = await servers.clients(id, directory);
  let listener = (_event: TerminalEvent) => {};
  const terminals = new RemoteTerminalService({
    store,
    connections: servers,
    authority: authorityOf(client, id, directory),
    events: { subscribe: () => () => {} },
    emit: event => listener(event),
  });
  const heard = (words: RegExp) =>
    new Promise<void>(resolve => {
      const hears = hearing(words);
      listener = event => {
        if (event.type === 'data' && hears(event.data)) resolve();
      };
    });
  const prompt = heard(/[$#] /);
  const terminal = await terminals.open(CHAT, 100, 30);
  if (!/[$#] /.test(terminal.backlog)) await prompt;
  return {
    client,
    directory,
    plainPort,
    heard,
    type: (text: string) => terminals.write(terminal.id, text),
    async [Symbol.asyncDispose]() {
      terminals.detachAll();
      await server[Symbol.asyncDispose]();
    },
  };
}

/** Only what terminals ask of it. */
function authorityOf(client: RemoteClients, connectionId: string, directory: string) {
  const binding = { chatId: CHAT, connectionId, directory, environmentId: null, generation: 1 };
  return {
    binding: () => binding,
    context: async () => ({ binding, client }),
  } as unknown as RemoteTerminalOptions['authority'];
}

async function bareSocket(client: RemoteClients, directory: string): Promise<WebSocket> {
  const { baseUrl, authorization, caPem, v2 } = client;
  const { data } = await v2.pty.create({ directory, cwd: directory });
  const url = new URL(`${baseUrl}/pty/${data?.id}/connect`);
  url.protocol = 'wss:';
  url.searchParams.set('directory', directory);
  const socket = new WebSocket(url, {
    headers: { authorization },
    perMessageDeflate: false,
    ...(caPem !== undefined && { ca: caPem }),
  });
  await saidBy(socket, /[$#] /);
  return socket;
}

function saidBy(socket: WebSocket, words: RegExp): Promise<void> {
  return new Promise(resolve => {
    const hears = hearing(words);
    const listen = (data: Buffer, isBinary: boolean) => {
      if (isBinary || !hears(data.toString())) return;
      socket.off('message', listen);
      resolve();
    };
    socket.on('message', listen);
  });
}

/** Also where the words come in two pieces. */
function hearing(words: RegExp): (text: string) => boolean {
  let end = '';
  return text => {
    end = end.slice(-10) + text;
    return words.test(end);
  };
}
