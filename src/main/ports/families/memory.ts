/** What the user tells every agent, and the notes that agents keep: here, in a project, on a server. */
import { isRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { isInsideAny } from '../../services/files/paths.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';
import { remote } from '../validators/servers.ts';

type MemoryServices = Pick<PortContext, 'access' | 'grants' | 'memory' | 'servers'>;

const SERVER = 'server:';

export function memoryMethods({
  access,
  grants,
  memory,
  servers,
}: MemoryServices): PortHandlers<'memory'> {
  return {
    'memory.instructions': () => memory.readInstructions(),
    'memory.saveInstructions': text => memory.saveInstructions(text),
    async 'memory.files'(scope) {
      const server = serverOf(scope);
      if (server === null) return memory.files(await folderOf(scope));
      return (await servers.load()).memory.files(server);
    },
    async 'memory.read'(name, scope) {
      const server = serverOf(scope);
      if (server === null) return memory.read(name, await folderOf(scope));
      return (await servers.load()).memory.read(server, name);
    },
    async 'memory.write'(name, text, scope) {
      const server = serverOf(scope);
      if (server === null) return memory.write(name, text, await folderOf(scope));
      return (await servers.load()).memory.write(server, name, text);
    },
  };

  async function folderOf(scope: string | null | undefined): Promise<string | null> {
    if (scope === undefined || scope === null) return null;
    if (isRemoteWorkspacePath(scope)) throw new Error('remote-file-operation-not-supported');
    const project = await access.resolve(scope);
    if (isInsideAny(project, grants.places())) return project;
    return fail('memory project is outside granted folders');
  }
}

/** The id of the connection whose notes are meant. */
function serverOf(scope: string | null | undefined): string | null {
  return scope?.startsWith(SERVER) ? remote(scope.slice(SERVER.length)) : null;
}
