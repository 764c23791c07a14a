/** Where the task in the editor can run: on computers, and on the servers of the one that is chosen. */
import { useEffect } from 'react';
import {
  firstServerPlace,
  LOCAL_PLACE_ID,
  listPlaces,
  placeIdOf,
} from '../../../src/application/tasks/places.ts';
import { projectForSettings } from '../../../src/domain/projects/projects.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useCapabilities, useStore } from '../../app/app-context.tsx';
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
  const { localPlace } = useCapabilities();
  const connections = useStore(state => state.remoteConnections);
  const home = useStore(state => projectForSettings(settings, state.settings.projects)?.remote);
  const listed = listPlaces(connections, { localPlace, home });
  const places = placeOptions(t, listed);
  const placeId = placeIdOf(settings.executionTarget);
  const isUnplaced = !localPlace && placeId === LOCAL_PLACE_ID;
  const offered = isUnplaced ? firstServerPlace(listed)?.id : undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a server that turns up is the only reason
  useEffect(() => {
    // The user can still choose one when it can't tell where the task would work.
    if (offered !== undefined) choose(offered).catch(() => {});
  }, [offered]);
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
