/** Where a new task runs: on this computer, or on one of the user's servers. */

import {
  placeIcon,
  placeReasonKey,
  placeTitle,
} from '../../../src/application/tasks/place-texts.ts';
import { LOCAL_PLACE_ID, listPlaces, placeIdOf } from '../../../src/application/tasks/places.ts';
import { projectForSettings } from '../../../src/domain/projects/projects.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { OptionGroup } from '../option-group.tsx';
import { type SettingPopoverProps, TaskPopover } from '../task-popover.tsx';
import './place-popover.css';

type PlacePopoverProps = Omit<SettingPopoverProps, 'onChange'>;

export function PlacePopover({ settings, ...popover }: PlacePopoverProps) {
  const t = useT();
  return (
    <TaskPopover {...popover} label={t('project.home.executionPlace')} fit titled>
      <PlaceChoice settings={settings} onClose={popover.onClose} />
    </TaskPopover>
  );
}

interface PlaceChoiceProps {
  readonly settings: TaskSettings;
  readonly onClose: () => void;
}

/** Drawn only while the popover is open: what comes of a choice later concerns nobody any more. */
function PlaceChoice({ settings, onClose }: PlaceChoiceProps) {
  const t = useT();
  const { draft, capabilities } = useApp();
  const { busy, error, run } = useAction({ exclusive: true });
  const connections = useStore(state => state.remoteConnections);
  const home = useStore(state => projectForSettings(settings, state.settings.projects)?.remote);
  const places = listPlaces(connections, { localPlace: capabilities.localPlace, home });
  const chosen = placeIdOf(settings.executionTarget);
  const server = connections.find(({ id }) => id === chosen);

  const choose = (id: string) => {
    if (id === chosen) return onClose();
    const homeFolder = settings.projectPath ?? settings.folders[0]?.path;
    void run(() => draft.chooseDraftPlace(id, homeFolder), onClose);
  };

  return (
    <div aria-busy={busy}>
      <OptionGroup
        label={t('project.home.executionPlace')}
        value={chosen}
        options={places.map(place => ({
          value: place.id,
          icon: placeIcon(place.kind),
          title: placeTitle(t, place),
          // What keeps the whole project where it is stands once, below the places.
          desc: place.reason && place.reason !== 'fixed-home' && t(placeReasonKey(place.reason)),
          disabled: busy || !place.available,
        }))}
        onChoose={choose}
      />
      {places.length === 0 && <p className="task-popover-hint">{t('web.noServer')}</p>}
      {server && chosen !== LOCAL_PLACE_ID && <ServerRules server={server} />}
      {home && <p className="task-popover-hint">{t('project.home.fixedHome')}</p>}
      {!home && settings.folders.length > 0 && (
        <p className="task-popover-hint">{t('project.home.copyHint')}</p>
      )}
      {error && <Callout tone="warn">{error}</Callout>}
    </div>
  );
}

/** What the server decides for its tasks. */
function ServerRules({ server: { isolation } }: { readonly server: RemoteConnectionInfo }) {
  const t = useT();
  return (
    <dl className="place-rules">
      {isolation !== 'unverified' && (
        <>
          <dt>{t('composer.isolation')}</dt>
          <dd>{t(`remote.isolation.${isolation}`)}</dd>
        </>
      )}
      <dt>{t('composer.network')}</dt>
      <dd>{t('scheduled.unified.serverNetwork')}</dd>
    </dl>
  );
}
