/** Puts the stand-in router beside an application started from its source. */
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { packaged } from '../src/main/application-build.ts';
import { APPLICATION_NAME } from '../src/shared/build-settings.ts';
import { messageOf } from '../src/shared/message-of.ts';
import { dataFolder } from '../src/shell/system/folders.ts';
import { type LoopbackServer, listenOnLoopback } from '../stand-ins/router/loopback-server.ts';

const DATA_FOLDER_ARGUMENT = '--user-data-dir=';

/** Takes the address only, which is quick; null when the developer has named a router. */
export async function placeStandInRouter(
  applicationArguments: readonly string[],
): Promise<StandInRouterPlace | null> {
  if (packaged || process.env.TARN_VERDAL_ROUTER) return null;
  const chosen = applicationArguments
    .find(argument => argument.startsWith(DATA_FOLDER_ARGUMENT))
    ?.slice(DATA_FOLDER_ARGUMENT.length);
  const { platform, env } = process;
  const os = platform === 'win32' || platform === 'darwin' ? platform : 'linux';
  const data = chosen
    ? resolve(chosen)
    : dataFolder({ os, env, home: homedir(), name: APPLICATION_NAME });
  // Beside the data that holds its keys: whoever is signed in there stays so.
  const folder = join(data, 'stand-in-router');
  const server = await listenOnLoopback({ folder });
  console.log(`A stand-in takes the place of the model router: ${server.url}`);
  return new StandInRouterPlace(server, folder);
}

export class StandInRouterPlace {
  readonly url: string;
  readonly #server: LoopbackServer;
  readonly #folder: string;

  constructor(server: LoopbackServer, folder: string) {
    this.url = server.url;
    this.#server = server;
    this.#folder = folder;
  }

  /** Requests that come earlier wait. */
  async serve(): Promise<void> {
    try {
      const { serveForDevelopment } = await import('../stand-ins/router/development.ts');
      serveForDevelopment(this.#server, this.#folder);
    } catch (error) {
      console.error(`The stand-in router does not start: ${messageOf(error)}`);
      await this.close();
    }
  }

  async close(): Promise<void> {
    await this.#server[Symbol.asyncDispose]();
  }
}
