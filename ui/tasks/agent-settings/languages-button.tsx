import { runsLocally } from '../../../src/application/tasks/task-places.ts';
import type { LanguageView } from '../../../src/domain/language-tools/language-tools.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { LanguageStatePill } from '../../language-tools/language-state-pill.tsx';
import { useLanguageToolStatus } from '../../language-tools/use-language-tool-status.ts';
import { AgentSettingsNavButton } from './agent-settings-nav-button.tsx';

const LANGUAGES_NAMED = 4;

interface LanguagesButtonProps {
  readonly settings: TaskSettings;
  /** Null for a draft, of which nothing is known yet. */
  readonly chatId: string | null;
  readonly onClick: () => void;
}

export function LanguagesButton({ settings, chatId, onClick }: LanguagesButtonProps) {
  const t = useT();
  const isLocal = runsLocally(settings.executionTarget);
  const { languages } = useLanguageToolStatus(chatId, { enabled: isLocal });
  const state = () => {
    if (!isLocal) return t('agentSettings.languagesRemote');
    if (chatId === null) return t('agentSettings.languagesDraft');
    if (languages?.length === 0) return t('agentSettings.languagesNone');
    return languages && <NamedLanguages languages={languages} />;
  };
  return (
    <AgentSettingsNavButton icon="fileCode" label={t('agentSettings.languages')} onClick={onClick}>
      {state()}
    </AgentSettingsNavButton>
  );
}

function NamedLanguages({ languages }: { readonly languages: readonly LanguageView[] }) {
  const others = languages.length - LANGUAGES_NAMED;
  return (
    <span className="agent-settings-languages">
      {languages.slice(0, LANGUAGES_NAMED).map(view => (
        <LanguageStatePill key={view.id} view={view} short />
      ))}
      {others > 0 && `+${others}`}
    </span>
  );
}
