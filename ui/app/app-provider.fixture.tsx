/** A screen with a field of its own, under one application or another. */
import { createRoot } from 'react-dom/client';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider, useApp, useHomeApp } from './app-context.tsx';

function Screen() {
  const shown = [useApp().version, useHomeApp().version].join(' in ');
  return <input aria-label={shown} />;
}

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  here: await silentApp('here'),
  there: await silentApp('there'),
  show: (value: Parameters<typeof AppProvider>[0]['value']) =>
    root.render(
      <AppProvider value={value}>
        <Screen />
      </AppProvider>,
    ),
});
