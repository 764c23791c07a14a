/** How the services of projects ask a server: what belongs to a server that was removed ends. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import type { ControlPayload } from '../control/control-body.ts';
import type { ControlOperation } from '../control/control-operations.ts';
import { serverDirectorySchema } from './project-records.ts';

export type ProjectsOperation = Extract<ControlOperation, `projects.${string}`>;

/** One request of an operation that may have many. */
export type AskServer = (operation: ProjectsOperation, payload: ControlPayload) => Promise<unknown>;

export type ControlledServers = Pick<RemoteConnections, 'get' | 'directControl'>;

export class ProjectControl {
  readonly #connections: ControlledServers;
  readonly #epochs = new OperationEpochs('remote-project-file-operation-cancelled');

  constructor(connections: ControlledServers) {
    this.#connections = connections;
  }

  /** Fails unless the server is one that has projects of this kind, and can be asked. */
  assertDirect(connectionId: string): void {
    this.#epochs.capture(connectionId)();
    const { kind, status } = this.#connections.get(transferIdSchema.parse(connectionId));
    if (kind !== 'opencode' || status !== 'connected') {
      throw new VerdalError('remote-direct-server-required');
    }
  }

  /** For one operation: its requests fail as soon as the server is forgotten, also the one under way. */
  begin(connectionId: string, directory: string): AskServer {
    const assertCurrent = this.#epochs.capture(connectionId);
    return async (operation, payload) => {
      assertCurrent();
      this.assertDirect(connectionId);
      const place = serverDirectorySchema.parse(directory);
      try {
        return await this.#connections.directControl(connectionId, place, operation, payload);
      } finally {
        assertCurrent();
      }
    };
  }

  forget(connectionId: string): void {
    this.#epochs.advance(connectionId);
  }

  close(): void {
    this.#epochs.close();
  }
}
