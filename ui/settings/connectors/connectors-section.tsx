/** The services whose tools agents may use, on this computer or on a server. */
import { useState } from 'react';
import type { ConnectorFilter } from '../../../src/application/connectors/connector-filters.ts';
import { FeaturePlacePicker, NoServerHint } from '../feature-place/feature-place-picker.tsx';
import { useFeaturePlace } from '../feature-place/use-feature-place.ts';
import { LocalConnectors } from './local-connectors.tsx';
import { ServerConnectors } from './server-connectors.tsx';
import { useKeyedActions } from './use-keyed-actions.ts';
import './connectors-section.css';

export function ConnectorsSection() {
  const place = useFeaturePlace();
  const actions = useKeyedActions(place.selected);
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<ConnectorFilter>('all');
  if (place.isNone) return <NoServerHint />;
  const shared = { actions, search: { search, filter, setSearch, setFilter } };
  return (
    <div className="connectors-section">
      <FeaturePlacePicker place={place} disabled={actions.anyPending} />
      {place.isRemote ? (
        <ServerConnectors key={place.selected} place={place} {...shared} />
      ) : (
        <LocalConnectors {...shared} />
      )}
    </div>
  );
}
