import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { RemoteSkill } from '../../../src/domain/servers/server-skills.ts';
import type { SkillInfo } from '../../../src/domain/skills/skills.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { MissingSelection } from './missing-selection.tsx';
import type { ToolList, ToolListOptions } from './tool-list.ts';
import { isFresh } from './use-server-tools.ts';

type Skill = Pick<SkillInfo, 'name' | 'description' | 'enabled'> &
  Partial<Pick<RemoteSkill, 'available' | 'reason'>>;

/** A task that has chosen none may use all that are switched on. */
export function useSkillList({ tools, server, onChange }: ToolListOptions): ToolList {
  const t = useT();
  const { skills: port } = useApp().ports;
  const { localPlace } = useCapabilities();
  const isHere = localPlace && server === null;
  const own = useResource(isHere ? () => port.list() : null, [port, isHere]);
  const loaded = server ?? own;
  const skills: readonly Skill[] = (server ? server.value?.skills : own.value) ?? [];
  const available = skills
    .filter(skill => skill.enabled && skill.available !== false)
    .map(({ name }) => name);
  const { skillVersions, ...unfrozen } = tools;
  const chosen = tools.skills ?? (skillVersions ? Object.keys(skillVersions) : available);
  const isMissing = isFresh(loaded) && chosen.some(name => !available.includes(name));
  const choose = (names: readonly string[]) => onChange({ ...unfrozen, skills: names });
  return {
    icon: 'sparkles',
    title: t('settings.skills'),
    search: t('tools.search.skills'),
    empty: t('tools.skills.empty'),
    manage: { label: t('remote.capabilities.manageSkills'), section: 'skills' },
    isLoading: loaded.loading && !loaded.value,
    items: skills.map(({ name, description, available: isUsable = true, reason }) => ({
      id: name,
      label: name,
      text: `${name} ${description}`,
      checked: chosen.includes(name),
      disabled: !available.includes(name) && !chosen.includes(name),
      tag: isUsable ? undefined : t('tools.unavailable'),
      title: isUsable
        ? description
        : t(`remote.capabilities.reason.${reason ?? 'unsupported-dependency'}`),
    })),
    remark: isMissing ? t('tools.attention.selection') : undefined,
    notices: isMissing && (
      <MissingSelection onClear={() => choose(chosen.filter(name => available.includes(name)))}>
        {t('remote.capabilities.skillsMissing')}
      </MissingSelection>
    ),
    failure: loaded.error !== null && (
      <RetryCallout retry={loaded.reload}>{errorMessageText(t, loaded.error)}</RetryCallout>
    ),
    onSwitch: (ids, on) =>
      choose(on ? [...new Set([...chosen, ...ids])] : chosen.filter(name => !ids.includes(name))),
  };
}
