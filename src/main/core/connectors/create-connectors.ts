import { notAvailable } from '../../../domain/ports/not-available.ts';
import type { ConnectorServices } from './connector-services.ts';

export function createConnectors(): ConnectorServices {
  const toCome = async () => {
    throw notAvailable('Connecting a connector');
  };
  return { connectCatalog: toCome, connectHosted: toCome, disconnect: toCome };
}
