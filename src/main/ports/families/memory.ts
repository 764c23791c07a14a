/** What the user tells every agent, and the notes that agents keep. */
import { notAvailable } from '../../../domain/ports/not-available.ts';
import { isInsideAny } from '../../services/files/paths.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';

type MemoryServices = Pick<PortContext, 'access' | 'grants' | 'memory'>;

export function memoryMethods({ access, grants, memory }: MemoryServices): PortHandlers<'memory'> {
  return {
    'memory.instructions': () => memory.readInstructions(),
    'memory.saveInstructions': text => memory.saveInstructions(text),
    'memory.files': async scope => memory.files(await scopeOf(scope)),
    'memory.read': async (name, scope) => memory.read(name, await scopeOf(scope)),
    'memory.write': async (name, text, scope) => memory.write(name, text, await scopeOf(scope)),
  };

  async function scopeOf(scope: string | null | undefined): Promise<string | null> {
    if (scope === undefined || scope === null) return null;
    if (scope.startsWith('server:')) throw notAvailable('The memory of a server');
    const project = await access.resolve(scope);
    if (isInsideAny(project, grants.places())) return project;
    return fail('memory project is outside granted folders');
  }
}
