/** The notes that agents keep on a server. */
import { z } from 'zod';
import type { MemoryFile } from '../../../../domain/memory/memory-files.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import type { ControlPayload } from '../control/control-body.ts';

const SERVER_MEMORY_TEXT_MAX = 130_000;

const filesSchema = z
  .array(
    z.strictObject({
      name: z.string().min(1).max(80),
      bytes: z.int().min(0),
      updatedAt: z.number(),
    }),
  )
  .max(256);
const textSchema = z.strictObject({ text: z.string().max(SERVER_MEMORY_TEXT_MAX) });

export class RemoteMemory {
  readonly #connections: Pick<RemoteConnections, 'defaultTarget' | 'directControl'>;

  constructor(connections: Pick<RemoteConnections, 'defaultTarget' | 'directControl'>) {
    this.#connections = connections;
  }

  async files(connectionId: string): Promise<readonly MemoryFile[]> {
    return filesSchema.parse(await this.#ask(connectionId, 'list', {}));
  }

  async read(connectionId: string, name: string): Promise<string> {
    return textSchema.parse(await this.#ask(connectionId, 'read', { name })).text;
  }

  /** A blank text removes the note. */
  async write(connectionId: string, name: string, text: string): Promise<void> {
    await this.#ask(connectionId, 'write', { name, text });
  }

  async #ask(id: string, what: 'list' | 'read' | 'write', payload: ControlPayload) {
    const target = await this.#connections.defaultTarget(id);
    const directory = target.kind === 'remote' ? target.directory : '/';
    return this.#connections.directControl(id, directory, `memory.${what}`, payload);
  }
}
