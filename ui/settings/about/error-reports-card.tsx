import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';

export function ErrorReportsCard() {
  const t = useT();
  const { settings } = useApp();
  const checked = useStore(state => state.settings.errorReports);
  return (
    <Switch
      label={t('settings.about.errorReports')}
      description={t('settings.about.errorReportsHint')}
      checked={checked}
      onChange={errorReports => settings.patchSettings({ errorReports })}
    />
  );
}
