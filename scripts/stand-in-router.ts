/** Puts the stand-in router beside an application started from its source. */
import { join } from 'node:path';
import { packaged } from '../src/main/desktop/application-build.ts';
import { messageOf } from '../src/shared/unknown-values.ts';
import { type LoopbackServer, listenOnLoopback } from '../stand-ins/router/loopback-server.ts';
import type { StandInRouter } from '../stand-ins/router/start.ts';
import { dataFolderOf } from './application-data.ts';

/** Takes the address only, which is quick; null when the developer has named a router. */
export async function placeStandInRouter(
  applicationArguments: readonly string[],
): Promise<StandInRouterPlace | null> {
  if (packaged || process.env.TARN_VERDAL_ROUTER) return null;
  // Beside the data that holds its keys: whoever is signed in there stays so.
  const folder = join(dataFolderOf(applicationArguments), 'stand-in-router');
  const server = await listenOnLoopback({ folder });
  console.log(`A stand-in takes the place of the model router: ${server.url}`);
  return new StandInRouterPlace(server, folder, (await server.certificate()).cert);
}

export class StandInRouterPlace {
  /** What the application has to know of it. */
  readonly environment: Readonly<Record<string, string>>;
  readonly #server: LoopbackServer;
  readonly #folder: string;
  #router: StandInRouter | undefined;

  constructor(server: LoopbackServer, folder: string, certificate: string) {
    this.environment = {
      TARN_VERDAL_ROUTER: server.secureUrl,
      TARN_VERDAL_ROUTER_CERTIFICATE: certificate,
    };
    this.#server = server;
    this.#folder = folder;
  }

  /** Requests that come earlier wait. */
  async serve(): Promise<void> {
    try {
      const { serveForDevelopment } = await import('../stand-ins/router/development.ts');
      this.#router = serveForDevelopment(this.#server, this.#folder);
    } catch (error) {
      console.error(`The stand-in router does not start: ${messageOf(error)}`);
      await this.close();
    }
  }

  async close(): Promise<void> {
    await (this.#router ?? this.#server)[Symbol.asyncDispose]();
  }
}
