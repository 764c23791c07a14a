/** The settings as the shell has them: their code comes when they are first opened. */
import { lazy } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { MountWhen, Suspended } from '../routes/lazy-views.tsx';

const SettingsDialog = lazy(async () => {
  const { SettingsDialog } = await import('./dialog/settings-dialog.tsx');
  return { default: SettingsDialog };
});

export function SettingsMount() {
  const app = useApp();
  const open = useStore(({ ui }) => ui.settingsOpen);
  return (
    <MountWhen when={open}>
      <Suspended fallback={null}>
        <SettingsDialog open={open} onClose={() => app.closeSettings()} />
      </Suspended>
    </MountWhen>
  );
}
