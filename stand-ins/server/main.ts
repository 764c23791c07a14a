/** `node stand-ins/server/main.ts`: runs the stand-in on its own until it is ended. */

import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';
import { FAULT_KINDS, type FaultKind } from './faults.ts';
import { type StandInServer, startStandInServer } from './start.ts';

const FOLDER = join(import.meta.dirname, '../../dist/stand-in-server');
const HELP = `Stands in for a server of the user's own, for development.

  node stand-ins/server/main.ts [--folder FOLDER] [--name NAME] [--port PORT]

  --folder FOLDER  keeps the server with its password and projects there, not in dist/stand-in-server

While it runs, a line spoils the next request, or the next one whose path begins so:

  ${FAULT_KINDS.join(' | ')} | STATUS  [PATH]
  down | up | password | certificate`;

const { values } = parseArgs({
  options: {
    folder: { type: 'string', default: FOLDER },
    name: { type: 'string' },
    port: { type: 'string' },
    help: { type: 'boolean', short: 'h' },
  },
});

if (values.help) {
  console.log(HELP);
} else {
  const { folder, name, port } = values;
  const place = { folder, ...(name && { name }), ...(port && { port: Number(port) }) };
  const server = await startStandInServer(place);
  tell(server);
  console.log('\nWrite "silent" and press Enter to see it in trouble; --help tells what else.');
  const lines = createInterface(process.stdin);
  lines.on('line', line => void obey(server, line.trim()));
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      lines.close();
      process.stdin.destroy();
      void server[Symbol.asyncDispose]();
    });
  }
}

function tell({ input }: StandInServer): void {
  console.log(`Add this server in the settings:

  Name         ${input.name}
  Address      ${input.address}
  User         ${input.username}
  Password     ${input.password}
  Certificate

${input.caPem}`);
}

async function obey(server: StandInServer, line: string): Promise<void> {
  const [word = '', path = '/'] = line.split(/\s+/);
  switch (word) {
    case '':
      return;
    case 'down':
      return server.goDown();
    case 'up':
      return server.comeBack();
    case 'password':
      await server.changePassword();
      return tell(server);
    case 'certificate':
      await server.changeCertificate();
      return tell(server);
  }
  const what = isFaultKind(word) ? word : Number(word);
  if (typeof what === 'number' && !(what >= 400 && what <= 599)) return console.log(HELP);
  server.cause({ path, what });
}

function isFaultKind(word: string): word is FaultKind {
  return FAULT_KINDS.some(kind => kind === word);
}
