/** Where the task in the editor can run: on computers, and on the servers of the one that is chosen. */
import { LOCAL_PLACE_ID, listPlaces, placeIdOf } from '../../../src/application/tasks/places.ts';
import { projectForSettings } from '../../../src/domain/projects/projects.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import type { Option } from '../../tasks/option-group.tsx';
import { type OwnPlaces, placeOptions } from '../../tasks/place/place-popover.tsx';

/** The computers among which a new task can be moved; its own place is one of them. */
export interface ScheduleComputers {
  readonly options: readonly Option<string>[];
  readonly chosen: string;
  /** The draft goes there as it is. */
  readonly choose: (id: string) => Promise<void>;
}

export function useSchedulePlaces(
  settings: TaskSettings,
  computers: ScheduleComputers | undefined,
  choose: (placeId: string) => Promise<void>,
): OwnPlaces {
  const t = useT();
  const connections = useStore(state => state.remoteConnections);
  const home = useStore(state => projectForSettings(settings, state.settings.projects)?.remote);
  const places = placeOptions(t, listPlaces(connections, { localPlace: true, home }));
  const placeId = placeIdOf(settings.executionTarget);
  if (!computers) return { options: places, chosen: placeId, choose };
  const servers = places.filter(({ value }) => value !== LOCAL_PLACE_ID);
  return {
    options: [...computers.options, ...servers],
    chosen: placeId === LOCAL_PLACE_ID ? computers.chosen : placeId,
    choose(id) {
      if (id === computers.chosen) return choose(LOCAL_PLACE_ID);
      const isComputer = computers.options.some(({ value }) => value === id);
      return isComputer ? computers.choose(id) : choose(id);
    },
  };
}
