/** How the application looks, and how much it tells of the agent's work. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Select, type SelectOption } from '../../kit/select.tsx';
import { Switch } from '../../kit/switch.tsx';
import { SettingRow } from '../parts/setting-row.tsx';

const THEMES = ['system', 'light', 'dark'] as const;
const DENSITIES = ['comfortable', 'compact'] as const;
const LANGUAGES = ['ru', 'en'] as const;
const STEP_DETAILS = ['journal', 'summary'] as const;
const FILE_OPENERS = ['notepad', 'system'] as const;

export function AppearanceSection() {
  const t = useT();
  const { settings, capabilities } = useApp();
  const stored = useStore(state => state.settings);
  return (
    <>
      <ChoiceRow
        label={t('settings.appearance.theme')}
        options={THEMES.map(value => ({ value, label: t(`settings.appearance.theme.${value}`) }))}
        stored={stored.theme}
        onChange={theme => settings.setTheme(theme)}
      />
      <ChoiceRow
        label={t('settings.appearance.density')}
        options={DENSITIES.map(value => ({
          value,
          label: t(`settings.appearance.density.${value}`),
        }))}
        stored={stored.density}
        onChange={density => settings.patchSettings({ density })}
      />
      <ChoiceRow
        label={t('settings.appearance.language')}
        options={LANGUAGES.map(value => ({
          value,
          label: t(`settings.appearance.language.${value}`),
        }))}
        stored={stored.language}
        onChange={language => settings.patchSettings({ language })}
      />
      <ChoiceRow
        label={t('settings.appearance.stepDetails')}
        options={STEP_DETAILS.map(value => ({
          value,
          label: t(`settings.appearance.stepDetails.${value}`),
        }))}
        stored={stored.stepDetails}
        onChange={stepDetails => settings.patchSettings({ stepDetails })}
      />
      {capabilities.nativeApps && (
        <ChoiceRow
          label={t('settings.appearance.fileOpener')}
          hint={t('settings.appearance.fileOpenerHint')}
          options={FILE_OPENERS.map(value => ({
            value,
            label: t(`settings.appearance.fileOpener.${value}`),
          }))}
          stored={stored.fileOpener}
          onChange={fileOpener => settings.patchSettings({ fileOpener })}
        />
      )}
      <Switch
        label={t('settings.appearance.gitSummary')}
        description={t('settings.appearance.gitSummaryHint')}
        checked={!stored.hideGitSummary}
        onChange={shown => settings.patchSettings({ hideGitSummary: !shown })}
      />
    </>
  );
}

interface ChoiceRowProps<Value extends string> {
  readonly label: string;
  readonly hint?: string;
  readonly options: readonly SelectOption<Value>[];
  /** Another version may have stored what isn't among the options: the first one holds then. */
  readonly stored: unknown;
  readonly onChange: (value: Value) => void;
}

function ChoiceRow<Value extends string>({
  label,
  hint,
  options,
  stored,
  onChange,
}: ChoiceRowProps<Value>) {
  const chosen = options.find(({ value }) => value === stored) ?? options[0];
  return (
    <SettingRow label={label} hint={hint}>
      <Select label={label} options={options} value={chosen?.value ?? null} onChange={onChange} />
    </SettingRow>
  );
}
