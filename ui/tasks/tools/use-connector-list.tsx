import {
  connectorChoices,
  withConnectors,
  withoutConnectors,
} from '../../../src/application/connectors/connector-choices.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import { CONNECTORS_MAX } from '../../../src/domain/settings/settings-document.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { MissingSelection } from './missing-selection.tsx';
import type { ToolList, ToolListOptions } from './tool-list.ts';
import { isFresh } from './use-server-tools.ts';

export function useConnectorList({ tools, server, onChange }: ToolListOptions): ToolList {
  const t = useT();
  const { connectors: chosen } = tools;
  const own = useStore(state => state.settings.connectors);
  const connectors = server ? (server.value?.connectors ?? []) : own;
  const choices = connectorChoices(connectors, chosen, server !== null);
  const n = choices.filter(({ needsAttention }) => needsAttention).length;
  const gone =
    server && isFresh(server)
      ? chosen.filter(id => !connectors.some(connector => connector.id === id))
      : [];
  const remarks = [
    n > 0 && t(`tools.attention.${pluralForm(t.language, n)}`, { n }),
    gone.length > 0 && t('tools.attention.selection'),
  ];
  const choose = (ids: readonly string[]) => onChange({ ...tools, connectors: ids });
  return {
    icon: 'plug',
    title: t('tools.connectors'),
    search: t('tools.search.connectors'),
    empty: t('tools.connectors.empty'),
    manage: { label: t('tools.connectors.manage'), section: 'connectors' },
    isLoading: server?.loading && !server.value,
    items: choices.map(({ connector: { id, name, url, status }, ...choice }) => ({
      id,
      label: name,
      text: `${name} ${url}`,
      checked: choice.isOn,
      disabled: choice.isDisabled,
      tag: choice.needsAttention ? t(`settings.connectors.status.${status}`) : undefined,
      title: url,
    })),
    remark: remarks.filter(Boolean).join(' · ') || undefined,
    notices: (
      <>
        {gone.length > 0 && (
          <MissingSelection onClear={() => choose(withoutConnectors(chosen, gone))}>
            {t('remote.features.missingSelection')}
          </MissingSelection>
        )}
        {chosen.length >= CONNECTORS_MAX && (
          <p role="status">{t('common.listLimitReached', { count: CONNECTORS_MAX })}</p>
        )}
      </>
    ),
    failure: server && server.error !== null && (
      <RetryCallout retry={server.reload}>{errorMessageText(t, server.error)}</RetryCallout>
    ),
    onSwitch: (ids, on) =>
      choose(on ? withConnectors(chosen, ids) : withoutConnectors(chosen, ids)),
  };
}
