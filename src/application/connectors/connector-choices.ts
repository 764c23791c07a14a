/** Which connectors a task may use, and which of them can be chosen. */
import { CONNECTORS_MAX, type ConnectorEntry } from '../../domain/settings/settings-document.ts';

type Ids = readonly string[];

type Connector = Pick<ConnectorEntry, 'id' | 'name' | 'url' | 'enabled' | 'status'>;

export interface ConnectorChoice {
  readonly connector: Connector;
  readonly isOn: boolean;
  readonly isDisabled: boolean;
  /** It can't be used before the user has done something about it. */
  readonly needsAttention: boolean;
}

export function connectorChoices(
  connectors: readonly Connector[],
  chosen: Ids,
  onServer = false,
): readonly ConnectorChoice[] {
  const isFull = chosen.length >= CONNECTORS_MAX;
  return connectors.map(connector => {
    const isOn = chosen.includes(connector.id);
    const needsAttention = connector.status === 'auth-required' || connector.status === 'error';
    const isUsable = connector.enabled && !needsAttention;
    // A server refuses the whole task for it: then it must be possible to leave it out.
    const isDisabled = (isFull && !isOn) || (!isUsable && !(onServer && isOn));
    return { connector, isOn, isDisabled, needsAttention };
  });
}

/** As many as there is room for. */
export function withConnectors(chosen: Ids, ids: Ids): Ids {
  return [...new Set([...chosen, ...ids])].slice(0, Math.max(CONNECTORS_MAX, chosen.length));
}

export function withoutConnectors(chosen: Ids, ids: Ids): Ids {
  return chosen.filter(id => !ids.includes(id));
}
