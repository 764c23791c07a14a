/** The loopback ports on which servers in a sandbox listen. */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { codeOf } from '../../../shared/node/file-errors.ts';
import { isIntegerWithin } from '../../../shared/unknown-values.ts';

const LOOPBACK_HOSTS = ['127.0.0.1', '::1'] as const;

/** Whether the command leaves it to the system on which port it listens. */
export function isServer(command: readonly string[]): boolean {
  return portArgument(command) !== -1;
}

/** Names the port where the command leaves it open for the first time. */
export function rewritePortArg(command: readonly string[], port: number): readonly string[] {
  const at = portArgument(command);
  if (at === -1) return command;
  return command.with(at, command[at] === '0' ? String(port) : `--port=${port}`);
}

/** Free at this moment. */
export async function pickFreePort(): Promise<number> {
  const server = createServer();
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  server.close();
  await once(server, 'close');
  if (!address || typeof address === 'string' || !address.port) throw new Error('no free port');
  return address.port;
}

export function assertPort(port: number, role: string): void {
  if (isIntegerWithin(port, 1, 65_535)) return;
  throw new Error(`${role} must be an integer in 1..65535: ${port}`);
}

/** Fails with "port-taken-by-program" when anything of this computer listens there. */
export async function assertLoopbackPortFree(port: number): Promise<void> {
  assertPort(port, 'server port');
  for (const host of LOOPBACK_HOSTS) {
    if (await isTaken(port, host)) throw new Error('port-taken-by-program');
  }
}

/** Which ports the servers of one driver hold. */
export class PortOwners {
  readonly #claims = new Map<number, symbol>();

  /** Gives the way to release the port again. */
  claim(port: number): () => void {
    if (this.has(port)) throw new Error('port-taken-by-preview');
    const claim = Symbol(port);
    this.#claims.set(port, claim);
    return () => {
      if (this.#claims.get(port) === claim) this.#claims.delete(port);
    };
  }

  has(port: number): boolean {
    return this.#claims.has(port);
  }
}

/** The place of the argument that says "any port"; -1 without one. */
function portArgument(command: readonly string[]): number {
  return command.findIndex(
    (part, at) => part === '--port=0' || (part === '0' && command[at - 1] === '--port'),
  );
}

/** An address that this computer doesn't have is not taken. */
async function isTaken(port: number, host: string): Promise<boolean> {
  const server = createServer();
  server.listen({ port, host, exclusive: true });
  try {
    await once(server, 'listening');
  } catch (error) {
    return ['EADDRINUSE', 'EACCES'].includes(String(codeOf(error)));
  }
  server.close();
  await once(server, 'close');
  return false;
}
