/** Where a new task runs: on this computer, or on one of the user's servers. */

import {
  placeIcon,
  placeReasonKey,
  placeTitle,
} from '../../../src/application/tasks/place-texts.ts';
import { listPlaces, placeIdOf, type TaskPlace } from '../../../src/application/tasks/places.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { projectForSettings } from '../../../src/domain/projects/projects.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { type Option, OptionGroup } from '../option-group.tsx';
import { type SettingPopoverProps, TaskPopover } from '../task-popover.tsx';
import './place-popover.css';

/** The places of a task that isn't the one that is shown. */
export interface OwnPlaces {
  readonly options: readonly Option<string>[];
  readonly chosen: string;
  readonly choose: (id: string) => Promise<void>;
}

interface PlacePopoverProps extends Omit<SettingPopoverProps, 'onChange'> {
  readonly places?: OwnPlaces | undefined;
}

export function PlacePopover({ settings, places, ...popover }: PlacePopoverProps) {
  const t = useT();
  return (
    <TaskPopover {...popover} label={t('project.home.executionPlace')} fit titled>
      <PlaceChoice settings={settings} own={places} onClose={popover.onClose} />
    </TaskPopover>
  );
}

/** As they are listed; each says why it can't take the task now. */
export function placeOptions(
  t: Translator,
  places: readonly TaskPlace[],
): readonly Option<string>[] {
  return places.map(place => ({
    value: place.id,
    icon: placeIcon(place.kind),
    title: placeTitle(t, place),
    // What keeps the whole project where it is stands once, below the places.
    desc: place.reason && place.reason !== 'fixed-home' && t(placeReasonKey(place.reason)),
    disabled: !place.available,
  }));
}

interface PlaceChoiceProps {
  readonly settings: TaskSettings;
  readonly own: OwnPlaces | undefined;
  readonly onClose: () => void;
}

/** Drawn only while the popover is open: what comes of a choice later concerns nobody any more. */
function PlaceChoice({ settings, own, onClose }: PlaceChoiceProps) {
  const t = useT();
  const { draft, capabilities } = useApp();
  const { busy, error, run } = useAction({ exclusive: true });
  const connections = useStore(state => state.remoteConnections);
  const home = useStore(state => projectForSettings(settings, state.settings.projects)?.remote);
  const placeId = placeIdOf(settings.executionTarget);
  const server = connections.find(({ id }) => id === placeId);
  const { options, chosen, choose } = own ?? {
    options: placeOptions(
      t,
      listPlaces(connections, { localPlace: capabilities.localPlace, home }),
    ),
    chosen: placeId,
    choose: (id: string) =>
      draft.chooseDraftPlace(id, settings.projectPath ?? settings.folders[0]?.path),
  };

  return (
    <div aria-busy={busy}>
      <OptionGroup
        label={t('project.home.executionPlace')}
        value={chosen}
        options={options.map(option => ({ ...option, disabled: busy || option.disabled === true }))}
        onChoose={id => (id === chosen ? onClose() : void run(() => choose(id), onClose))}
      />
      {options.length === 0 && <p className="task-popover-hint">{t('web.noServer')}</p>}
      {server && <ServerRules server={server} />}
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
