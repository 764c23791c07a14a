/**
 * A process of its own: a server of the user with one project, and a plain one beside it that takes
 * whatever it is sent. It tells its parent how to reach them.
 */
import { once } from 'node:events';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { connectionKindSchema } from '../../src/domain/servers/remote-connections.ts';
import { DIRECT_PROJECTS_DIRECTORY } from '../../src/domain/servers/server-tasks.ts';
import { certificate } from '../../src/main/services/egress-proxy/fixtures/certificate.ts';
import { startStandInServer } from '../../stand-ins/server/start.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';

const [kind = 'opencode', url, key = ''] = process.argv.slice(2);
const folder = disposableFolder();
const server = await startStandInServer({
  folder: folder.path,
  kind: connectionKindSchema.parse(kind),
  ...(url !== undefined && { router: { url, key } }),
});
const project = await server.addProject('Notes', {});
const plain = createServer(certificate, (request, response) => {
  request.resume().once('end', () => response.end('here'));
});
plain.listen(0, '127.0.0.1');
await once(plain, 'listening');
const { port: plainPort } = plain.address() as AddressInfo;
process.send?.({
  input: server.input,
  port: server.port,
  plainPort,
  project,
  directory: `${DIRECT_PROJECTS_DIRECTORY}/${project}/workspace`,
});
process.once('disconnect', async () => {
  await server[Symbol.asyncDispose]();
  folder.remove();
  process.exit();
});
