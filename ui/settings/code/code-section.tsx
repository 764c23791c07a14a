/** How agents work with code, and what they do without asking, in new chats. */
import { useState } from 'react';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { languageToolsOf } from '../../../src/domain/language-tools/language-tools.ts';
import type { PermissionRule, TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { LanguageToolsEditor } from '../../language-tools/language-tools-editor.tsx';
import { AutoDownloadSwitch, CodeSwitches } from '../../language-tools/tool-switches.tsx';
import { PermissionRulesDialog } from '../../permissions/permission-rules-dialog.tsx';
import { SettingsNavCard } from '../parts/settings-nav-card.tsx';
import { DownloadedServers } from './downloaded-servers.tsx';
import './code-section.css';

const RULES_NAMED = 3;

export function CodeSection() {
  const t = useT();
  const { settings } = useApp();
  const { localPlace } = useCapabilities();
  const task = useStore(state => state.settings.defaultTask);
  const [edited, setEdited] = useState<'programs' | 'rules' | null>(null);
  const tools = languageToolsOf(task);
  const rules = task.permissionRules ?? [];
  const count = tools.servers.length + tools.formatters.length;
  const change = (changed: Partial<TaskSettings>) =>
    settings.patchSettings({ defaultTask: { ...task, ...changed } });
  const changeTools = (languageTools: typeof tools) => change({ languageTools });
  const close = () => setEdited(null);
  return (
    <div className="code-section">
      <p className="code-section-hint">{t('settings.code.hint')}</p>
      <CodeSwitches tools={tools} onChange={changeTools} />
      <AutoDownloadSwitch tools={tools} onChange={changeTools} disabled={!tools.lspEnabled} />
      {localPlace && <DownloadedServers />}
      <SettingsNavCard
        icon="terminal"
        label={t('settings.code.programs')}
        description={
          count > 0 ? t('languageTools.customCount', { n: count }) : t('languageTools.customNone')
        }
        onClick={() => setEdited('programs')}
      />
      <SettingsNavCard
        icon="shield"
        label={t('settings.code.rules')}
        description={rulesText(t, rules)}
        onClick={() => setEdited('rules')}
      />
      <Callout>{t('settings.code.existing')}</Callout>
      {edited === 'programs' && (
        <LanguageToolsEditor value={task.languageTools} onSave={changeTools} onClose={close} />
      )}
      {edited === 'rules' && (
        <PermissionRulesDialog
          scope="defaults"
          rules={rules}
          onSave={permissionRules => change({ permissionRules })}
          onClose={close}
        />
      )}
    </div>
  );
}

function rulesText(t: Translator, rules: readonly PermissionRule[]): string {
  if (rules.length === 0) return t('rules.none');
  const named = rules
    .slice(0, RULES_NAMED)
    .map(({ action, pattern }) => `${t(`rules.${action}`).toLocaleLowerCase()} ${pattern}`);
  return [...named, ...(rules.length > RULES_NAMED ? ['…'] : [])].join(', ');
}
