/** The settings as the shell has them: their code comes once the window has nothing else to do. */
import { lazy, useEffect } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { MountWhen, Suspended } from '../routes/lazy-views.tsx';

const loadDialog = () => import('./dialog/settings-dialog.tsx');

const SettingsDialog = lazy(async () => ({ default: (await loadDialog()).SettingsDialog }));

export function SettingsMount() {
  const app = useApp();
  const open = useStore(({ ui }) => ui.settingsOpen);
  useEffect(() => {
    const idle = requestIdleCallback(() => void loadDialog().catch(() => {}));
    return () => cancelIdleCallback(idle);
  }, []);
  return (
    <MountWhen when={open}>
      <Suspended fallback={null}>
        <SettingsDialog open={open} onClose={() => app.closeSettings()} />
      </Suspended>
    </MountWhen>
  );
}
