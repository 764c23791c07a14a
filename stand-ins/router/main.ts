/** `node stand-ins/router/main.ts`: runs the stand-in on its own until it is ended. */
import { parseArgs } from 'node:util';
import { serveForDevelopment } from './development.ts';
import { listenOnLoopback } from './loopback-server.ts';

const HELP = `Stands in for the model router and the account pages, for development.

  node stand-ins/router/main.ts [--folder FOLDER] [--port PORT]

  --folder FOLDER  keeps the port, the accounts and their keys in FOLDER
  --port PORT      listens there instead of on the last port, or any

Its models follow a small script. These variables let a real model answer instead:

  TARN_VERDAL_MODEL_SERVER  address of a server with chat completions, up to and with its version:
                            https://models.example.org/v1
  TARN_VERDAL_MODEL_KEY     the key for that server; it is neither logged nor stored
  TARN_VERDAL_MODEL         the one model to offer; without it all that the server lists

Start the application with TARN_VERDAL_ROUTER set to the address that is shown.`;

const { values } = parseArgs({
  options: {
    folder: { type: 'string' },
    port: { type: 'string' },
    help: { type: 'boolean', short: 'h' },
  },
});

if (values.help) {
  console.log(HELP);
} else {
  const { folder, port } = values;
  const place = { ...(folder && { folder }), ...(port && { port: Number(port) }) };
  const router = serveForDevelopment(await listenOnLoopback(place), folder);
  console.log(`The stand-in router answers at ${router.url}`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void router[Symbol.asyncDispose]());
  }
}
