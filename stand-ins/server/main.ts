/** `node stand-ins/server/main.ts`: runs the stand-in on its own until it is ended. */

import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';
import { listenOnLoopback } from '../router/loopback-server.ts';
import type { StandInRouter } from '../router/start.ts';
import { FAULT_KINDS, type FaultKind } from './faults.ts';
import { type StandInServer, startStandInServer } from './start.ts';

const FOLDER = join(import.meta.dirname, '../../dist/stand-in-server');
const HELP = `Stands in for a server of the user's own, for development.

  node stand-ins/server/main.ts [--supervisor] [--folder FOLDER] [--name NAME] [--port PORT]

  --supervisor     gives every task an engine of its own, with the models of a stand-in router
  --folder FOLDER  keeps the server with its password and projects there, not in dist/stand-in-server

While it runs, a line spoils the next request, or the next one whose path begins so:

  ${FAULT_KINDS.join(' | ')} | STATUS  [PATH]
  down | up | password | certificate

and "project NAME" adds a project.`;

const { values } = parseArgs({
  options: {
    supervisor: { type: 'boolean', default: false },
    folder: { type: 'string' },
    name: { type: 'string' },
    port: { type: 'string' },
    help: { type: 'boolean', short: 'h' },
  },
});

if (values.help) {
  console.log(HELP);
} else {
  const { supervisor, name, port } = values;
  const folder = values.folder ?? FOLDER + (supervisor ? '-supervisor' : '');
  const router = supervisor ? await startRouter(join(folder, 'router')) : undefined;
  const server = await startStandInServer({
    folder,
    ...(name && { name }),
    ...(port && { port: Number(port) }),
    ...(router && { kind: 'supervisor', router: { url: router.url, key: router.issueKey().key } }),
  });
  tell(server);
  console.log('\nWrite "silent" and press Enter to see it in trouble; --help tells what else.');
  const lines = createInterface(process.stdin);
  lines.on('line', line => void obey(server, line.trim()));
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      lines.close();
      process.stdin.destroy();
      void server[Symbol.asyncDispose]();
      void router?.[Symbol.asyncDispose]();
    });
  }
}

/** With the models that the variables of the stand-in router name. */
async function startRouter(folder: string): Promise<StandInRouter> {
  const { serveForDevelopment } = await import('../router/development.ts');
  return serveForDevelopment(await listenOnLoopback({ folder }), folder);
}

function tell({ input }: StandInServer): void {
  console.log(`Add this server in the settings:

  Name         ${input.name}
  Address      ${input.address}
  Type         ${input.kind === 'supervisor' ? 'Isolated projects' : 'Standard connection'}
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
    case 'project':
      await server.addProject(path, { 'notes.md': 'Bread, milk\n' });
      return;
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
