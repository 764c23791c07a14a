/**
 * Lets the virtual machine reach a service of this computer. It can't reach our loopback, on which
 * the services listen, but the address that this computer has in the machine's own network.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { networkInterfaces } from 'node:os';
import { Bridge } from '../bridge.ts';
import type { ServiceRoute } from '../sandbox-driver.ts';

const WSL_INTERFACE = /vEthernet\s*\(WSL[ )]/i;

export interface GatewayExposure extends ServiceRoute {
  /** Ends also the connections that are open. */
  close(): Promise<void>;
}

/** Null while this computer has no network with a virtual machine. */
export function hostInterfaceAddress(interfaces = networkInterfaces()): string | null {
  const [, addresses] = Object.entries(interfaces).find(([name]) => WSL_INTERFACE.test(name)) ?? [];
  const own = addresses?.find(({ family, internal }) => family === 'IPv4' && !internal);
  return own?.address ?? null;
}

export async function exposeInProcess(host: string, targetPort: number): Promise<GatewayExposure> {
  const bridge = new Bridge(client => {
    bridge.splice(client, connect({ host: '127.0.0.1', port: targetPort, allowHalfOpen: true }));
  });
  bridge.server.listen(0, host);
  await once(bridge.server, 'listening');
  const address = bridge.server.address();
  if (!address || typeof address === 'string') throw new Error('gateway without a port');
  return { host, port: address.port, close: () => bridge.close() };
}
