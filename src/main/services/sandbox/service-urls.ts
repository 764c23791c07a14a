/** Where processes in a sandbox find the services of this computer. */
import { GUEST_SERVICE_PORTS } from '../../../domain/sandbox/guest-service-ports.ts';
import type { HostServiceName, NetworkSetup, ServiceRoute } from './sandbox-driver.ts';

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
