import { once } from 'node:events';
import { WebSocket } from 'ws';
import { createWebHostClient } from '../../infrastructure/web/web-host-client.ts';
import { startWebHost } from '../../stand-ins/web-host/start.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const CALLS = 2000;

/** The road of every click in the web edition. */
export const webHostCall: Benchmark = {
  name: 'port call from a browser to its host',
  reference: 'a bare echo over the same socket',
  async measure() {
    using folder = disposableFolder();
    const router = { url: 'http://127.0.0.1:9', pages: 'http://127.0.0.1:9' };
    await using host = await startWebHost({ folder: folder.path, router });
    let socket: WebSocket | undefined;
    class PageSocket extends WebSocket {
      constructor(address: string) {
        super(address, { origin: host.url });
        socket = this;
      }
    }
    const client = createWebHostClient({
      connect: async () =>
        `${host.url.replace('http', 'ws')}/v1/socket?ticket=${host.issueTicket()}`,
      onRequest: () => {},
      WebSocket: PageSocket as unknown as typeof globalThis.WebSocket,
    });
    await client.update.state();
    const samples: Sample[] = [];
    for (let call = 0; call < CALLS; call += 1) {
      const ours = await timeOf(() => client.update.state());
      const reference = await timeOf(async () => {
        socket?.ping();
        if (socket) await once(socket, 'pong');
      });
      samples.push({ ours, reference });
    }
    client.close();
    return samples;
  },
};
