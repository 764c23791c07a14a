/** What happens to code that the agent changes, as switches. */
import type { LanguageTools } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Switch } from '../kit/switch.tsx';

interface ToolSwitchProps {
  readonly tools: LanguageTools;
  readonly onChange: (tools: LanguageTools) => void;
}

export function CodeSwitches({ tools, onChange }: ToolSwitchProps) {
  const t = useT();
  return (
    <>
      <Switch
        label={t('languageTools.lsp')}
        description={t('languageTools.lsp.desc')}
        checked={tools.lspEnabled}
        onChange={lspEnabled => onChange({ ...tools, lspEnabled })}
      />
      <Switch
        label={t('languageTools.formatters')}
        description={t('languageTools.formatters.desc')}
        checked={tools.formattersEnabled}
        onChange={formattersEnabled => onChange({ ...tools, formattersEnabled })}
      />
    </>
  );
}

interface AutoDownloadSwitchProps extends ToolSwitchProps {
  readonly disabled?: boolean;
}

export function AutoDownloadSwitch({ tools, onChange, disabled = false }: AutoDownloadSwitchProps) {
  const t = useT();
  return (
    <Switch
      label={t('languageTools.autoDownload')}
      description={`${t('languageTools.autoDownload.desc')} ${t('languageTools.autoDownload.ask')}`}
      checked={tools.autoDownload !== false}
      disabled={disabled}
      onChange={autoDownload => onChange({ ...tools, autoDownload })}
    />
  );
}
