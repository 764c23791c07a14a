import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import type { ToolList } from './tool-list.ts';

/** A task that has chosen none may use all that are switched on. */
export function useSkillList(tools: TaskTools, onChange: (tools: TaskTools) => void): ToolList {
  const t = useT();
  const { skills: port } = useApp().ports;
  const { localPlace } = useCapabilities();
  const loaded = useResource(localPlace ? () => port.list() : null, [port, localPlace]);
  const skills = loaded.value ?? [];
  const available = skills.filter(({ enabled }) => enabled).map(({ name }) => name);
  const { skillVersions, ...unfrozen } = tools;
  const chosen = tools.skills ?? (skillVersions ? Object.keys(skillVersions) : available);
  const isMissing = loaded.value !== null && chosen.some(name => !available.includes(name));
  const choose = (names: readonly string[]) => onChange({ ...unfrozen, skills: names });
  return {
    icon: 'sparkles',
    title: t('settings.skills'),
    search: t('tools.search.skills'),
    empty: t('tools.skills.empty'),
    manage: { label: t('remote.capabilities.manageSkills'), section: 'skills' },
    isLoading: loaded.loading,
    items: skills.map(({ name, description, enabled }) => ({
      id: name,
      label: name,
      text: `${name} ${description}`,
      checked: chosen.includes(name),
      disabled: !enabled && !chosen.includes(name),
      title: description,
    })),
    remark: isMissing ? t('tools.attention.selection') : undefined,
    notices: isMissing && (
      <Callout
        tone="warn"
        actions={
          <Button size="sm" onClick={() => choose(chosen.filter(name => available.includes(name)))}>
            {t('remote.features.clearUnavailable')}
          </Button>
        }
      >
        {t('remote.capabilities.skillsMissing')}
      </Callout>
    ),
    failure: loaded.error !== null && (
      <RetryCallout retry={loaded.reload}>{errorMessageText(t, loaded.error)}</RetryCallout>
    ),
    onSwitch: (ids, on) =>
      choose(on ? [...new Set([...chosen, ...ids])] : chosen.filter(name => !ids.includes(name))),
  };
}
