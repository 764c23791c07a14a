import { AppCore } from '../../../src/application/app/app-core.ts';
import { desktopCapabilities } from '../../../src/application/ports/capabilities.ts';
import { createPorts } from '../../../src/application/ports/create-ports.ts';
import { buildPortsApi } from '../../../src/shared/ports-api.ts';

/** An application for components that need one around them. Nothing answers behind it. */
export async function silentApp(version = 'test'): Promise<AppCore> {
  const ports = buildPortsApi(async () => ({}), {
    attachFiles: async () => [],
    onEvent: () => () => {},
  });
  const shell = { openExternal: async () => false };
  const capabilities = desktopCapabilities('linux');
  return new AppCore(await createPorts(ports), shell, { capabilities, version: () => version });
}
