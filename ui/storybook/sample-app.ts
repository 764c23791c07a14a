import { AppCore } from '../../src/application/app/app-core.ts';
import { INITIAL_APP_STATE } from '../../src/application/app/app-state.ts';
import { clientPlatformOf, desktopCapabilities } from '../../src/application/ports/capabilities.ts';
import { createPorts } from '../../src/application/ports/create-ports.ts';
import type { UiLanguage } from '../../src/application/texts/translator.ts';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import { buildPortsApi } from '../../src/shared/ports-api.ts';

/** What controls need around them, with no computer behind it: whatever they would ask of one fails. */
export async function createSampleApp(language: UiLanguage): Promise<AppCore> {
  const refuse = () => Promise.reject(new VerdalError('unknown-port-method'));
  const api = buildPortsApi(refuse, { attachFiles: refuse, onEvent: () => () => {} });
  const { auth, sandbox, balance, router, settings } = INITIAL_APP_STATE;
  const ports = await createPorts(api, {
    initial: { auth, sandbox, balance: { balance, router, fetchedAt: null } },
  });
  return new AppCore(
    ports,
    { openExternal: async () => false },
    {
      capabilities: desktopCapabilities(clientPlatformOf(navigator.platform)),
      version: () => '',
      initialState: { ...INITIAL_APP_STATE, settings: { ...settings, language } },
    },
  );
}
