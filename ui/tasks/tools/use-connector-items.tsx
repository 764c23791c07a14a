import {
  connectorChoices,
  withConnectors,
  withoutConnectors,
} from '../../../src/application/connectors/connector-choices.ts';
import { CONNECTORS_MAX } from '../../../src/domain/settings/settings-document.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import type { ToolItems } from './tool-list.ts';

export function useConnectorItems({ connectors: chosen }: TaskTools): ToolItems {
  const t = useT();
  const connectors = useStore(state => state.settings.connectors);
  return {
    items: connectorChoices(connectors, chosen).map(choice => {
      const { id, name, url, status } = choice.connector;
      return {
        id,
        label: name,
        text: `${name} ${url}`,
        checked: choice.isOn,
        disabled: choice.isDisabled,
        attention: choice.needsAttention,
        tag: choice.needsAttention ? t(`settings.connectors.status.${status}`) : undefined,
        title: url,
      };
    }),
    change: (ids, on) => ({
      connectors: on ? withConnectors(chosen, ids) : withoutConnectors(chosen, ids),
    }),
    notices: chosen.length >= CONNECTORS_MAX && (
      <p role="status">{t('common.listLimitReached', { count: CONNECTORS_MAX })}</p>
    ),
  };
}
