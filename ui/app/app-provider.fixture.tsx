/** A screen with a field of its own, under one application or another. */
import { createRoot } from 'react-dom/client';
import { AppCore } from '../../src/application/app/app-core.ts';
import { desktopCapabilities } from '../../src/application/ports/capabilities.ts';
import { createPorts } from '../../src/application/ports/create-ports.ts';
import { buildPortsApi } from '../../src/shared/ports-api.ts';
import { AppProvider, useApp, useHomeApp } from './app-context.tsx';

const silent = buildPortsApi(async () => ({}), {
  attachFiles: async () => [],
  onEvent: () => () => {},
});
const ports = await createPorts(silent);
const shell = { openExternal: async () => true };
const [here, there] = ['here', 'there'].map(
  version => new AppCore(ports, shell, { capabilities: desktopCapabilities('linux'), version }),
);

function Screen() {
  const shown = [useApp().version, useHomeApp().version].join(' in ');
  return <input aria-label={shown} />;
}

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  here,
  there,
  show: (value: Parameters<typeof AppProvider>[0]['value']) =>
    root.render(
      <AppProvider value={value}>
        <Screen />
      </AppProvider>,
    ),
});
