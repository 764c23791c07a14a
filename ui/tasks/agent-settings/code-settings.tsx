import type { ReactNode } from 'react';
import type { TaskSettingsChange } from '../../../src/application/tasks/settings-change.ts';
import { languageToolsOf } from '../../../src/domain/language-tools/language-tools.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { CodeSwitches } from '../../language-tools/tool-switches.tsx';

interface CodeSettingsProps {
  readonly settings: TaskSettings;
  readonly onChange: (change: TaskSettingsChange) => void;
  readonly children: ReactNode;
}

/** What happens to code that the agent has changed. */
export function CodeSettings({ settings, onChange, children }: CodeSettingsProps) {
  const t = useT();
  return (
    <section className="agent-settings-group" aria-label={t('agentSettings.code')}>
      <h3>{t('agentSettings.code')}</h3>
      <CodeSwitches
        tools={languageToolsOf(settings)}
        onChange={languageTools => onChange({ languageTools })}
      />
      {children}
    </section>
  );
}
