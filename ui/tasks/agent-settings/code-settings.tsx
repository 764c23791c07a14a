import type { TaskSettingsChange } from '../../../src/application/tasks/settings-change.ts';
import { languageToolsOf } from '../../../src/domain/language-tools/language-tools.ts';
import type { LanguageTools, TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';

interface CodeSettingsProps {
  readonly settings: TaskSettings;
  readonly onChange: (change: TaskSettingsChange) => void;
}

/** What happens to code that the agent has changed. */
export function CodeSettings({ settings, onChange }: CodeSettingsProps) {
  const t = useT();
  const tools = languageToolsOf(settings);
  const change = (changed: Partial<LanguageTools>) =>
    onChange({ languageTools: { ...tools, ...changed } });
  return (
    <section className="agent-settings-group" aria-label={t('agentSettings.code')}>
      <h3>{t('agentSettings.code')}</h3>
      <Switch
        label={t('languageTools.lsp')}
        description={t('languageTools.lsp.desc')}
        checked={tools.lspEnabled}
        onChange={lspEnabled => change({ lspEnabled })}
      />
      <Switch
        label={t('languageTools.formatters')}
        description={t('languageTools.formatters.desc')}
        checked={tools.formattersEnabled}
        onChange={formattersEnabled => change({ formattersEnabled })}
      />
    </section>
  );
}
