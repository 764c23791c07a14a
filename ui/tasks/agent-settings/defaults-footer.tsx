import type { TaskSettingsChange } from '../../../src/application/tasks/settings-change.ts';
import { sameLanguageTools } from '../../../src/domain/language-tools/language-tools.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { equal } from '../../../src/shared/unknown-values.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';

interface DefaultsFooterProps {
  readonly settings: TaskSettings;
  readonly onReset: (change: TaskSettingsChange) => void;
  readonly onOpenSettings: (() => void) | null;
}

/** Ties the code settings and the rules of the task to those with which new chats begin. */
export function DefaultsFooter({ settings, onReset, onOpenSettings }: DefaultsFooterProps) {
  const t = useT();
  const app = useApp();
  const defaults = useStore(state => state.settings.defaultTask);
  if (isLike(settings, defaults)) {
    return (
      <div className="agent-settings-foot">
        <span>{t('agentSettings.forNew')}</span>
        {onOpenSettings && (
          <Button variant="text" size="sm" onClick={onOpenSettings}>
            {t('agentSettings.settingsLink')}
          </Button>
        )}
      </div>
    );
  }
  const makeDefault = () => {
    const { languageTools: _tools, permissionRules: _rules, ...others } = defaults;
    const { languageTools, permissionRules } = settings;
    app.settings.patchSettings({
      defaultTask: {
        ...others,
        ...(languageTools && { languageTools }),
        ...(permissionRules && { permissionRules }),
      },
    });
    app.toasts.toastKey('agentSettings.madeDefault');
  };
  return (
    <div className="agent-settings-foot">
      <span>{t('agentSettings.changed')}</span>
      <Button variant="text" size="sm" onClick={makeDefault}>
        {t('agentSettings.makeDefault')}
      </Button>
      <Button
        variant="text"
        size="sm"
        onClick={() =>
          onReset({
            languageTools: defaults.languageTools,
            permissionRules: defaults.permissionRules,
          })
        }
      >
        {t('agentSettings.reset')}
      </Button>
    </div>
  );
}

function isLike(settings: TaskSettings, defaults: TaskSettings): boolean {
  return (
    sameLanguageTools(settings.languageTools, defaults.languageTools) &&
    equal(settings.permissionRules ?? [], defaults.permissionRules ?? [])
  );
}
