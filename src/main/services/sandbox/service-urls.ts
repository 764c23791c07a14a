/** Where processes in a sandbox find the services of this computer. */
import type { HostServiceName, NetworkSetup, ServiceRoute } from './sandbox-driver.ts';

/** The loopback ports at which programs in a sandbox reach the services of this computer. */
export const GUEST_SERVICE_PORTS = { proxy: 3128, relay: 3129, bridge: 3130 } as const;

/** For guests that reach the services as we do. Null when the network has no such route. */
export function hostServiceUrl(
  network: NetworkSetup | null,
  service: HostServiceName,
): string | null {
  const route = routeOf(network, service);
  return route ? `http://${route.host}:${route.port}` : null;
}

/** For guests with a loopback of their own, which a bridge connects to the services. */
export function bridgedServiceUrl(
  network: NetworkSetup | null,
  service: HostServiceName,
): string | null {
  return routeOf(network, service) ? `http://127.0.0.1:${GUEST_SERVICE_PORTS[service]}` : null;
}

function routeOf(network: NetworkSetup | null, service: HostServiceName): ServiceRoute | undefined {
  return network?.[service === 'bridge' ? 'hostBridge' : service];
}
