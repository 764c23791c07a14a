import {
  connectorChoices,
  withConnectors,
  withoutConnectors,
} from '../../../src/application/connectors/connector-choices.ts';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import { CONNECTORS_MAX } from '../../../src/domain/settings/settings-document.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import type { ToolList } from './tool-list.ts';

export function useConnectorList(tools: TaskTools, onChange: (tools: TaskTools) => void): ToolList {
  const t = useT();
  const { connectors: chosen } = tools;
  const connectors = useStore(state => state.settings.connectors);
  const choices = connectorChoices(connectors, chosen);
  const n = choices.filter(({ needsAttention }) => needsAttention).length;
  return {
    icon: 'plug',
    title: t('tools.connectors'),
    search: t('tools.search.connectors'),
    empty: t('tools.connectors.empty'),
    manage: { label: t('tools.connectors.manage'), section: 'connectors' },
    items: choices.map(({ connector: { id, name, url, status }, ...choice }) => ({
      id,
      label: name,
      text: `${name} ${url}`,
      checked: choice.isOn,
      disabled: choice.isDisabled,
      tag: choice.needsAttention ? t(`settings.connectors.status.${status}`) : undefined,
      title: url,
    })),
    remark: n > 0 ? t(`tools.attention.${pluralForm(t.language, n)}`, { n }) : undefined,
    notices: chosen.length >= CONNECTORS_MAX && (
      <p role="status">{t('common.listLimitReached', { count: CONNECTORS_MAX })}</p>
    ),
    onSwitch: (ids, on) =>
      onChange({
        ...tools,
        connectors: on ? withConnectors(chosen, ids) : withoutConnectors(chosen, ids),
      }),
  };
}
