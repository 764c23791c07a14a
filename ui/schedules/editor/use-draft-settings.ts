/** The settings of the task in the editor. Nothing of them is saved before the user says so. */
import { useRef, useState } from 'react';
import { chooseDraftModel } from '../../../src/application/models/choose-draft-model.ts';
import { placeIdOf } from '../../../src/application/tasks/places.ts';
import { withChange } from '../../../src/application/tasks/settings-change.ts';
import { runsLocally, settingsForPlace } from '../../../src/application/tasks/task-places.ts';
import { DEFAULT_AGENT, isPlanMode, PLAN_AGENT } from '../../../src/domain/agent/agents.ts';
import { serverModelChoice, serverModelId } from '../../../src/domain/models/model-choice.ts';
import {
  type ScheduledTask,
  unattendedSettings,
} from '../../../src/domain/schedules/scheduled-tasks.ts';
import type { RemoteModelEntry } from '../../../src/domain/servers/environments.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import type { ChangeTaskSettings } from '../../tasks/use-task-settings-change.ts';
import { useServerCatalogue } from './use-server-catalogue.ts';

/** Without a task for a new one; `isMoved`: it was begun on another computer, and stays on this one. */
export function useDraftSettings(task: ScheduledTask | undefined, isMoved: boolean) {
  const { taskSetup } = useApp();
  const defaults = useStore(state => state.settings.defaultTask);
  const models = useStore(state => state.models);
  const [own, setOwn] = useState(() =>
    whileAway(
      task?.settings ??
        (isMoved ? settingsForPlace(defaults, { kind: 'local' }, defaults) : defaults),
    ),
  );
  /** By place: whoever comes back to one finds what they had set there. */
  const [left] = useState(() => new Map<string, TaskSettings>());
  /** Another choice has been made since: what is asked for an older one is dropped. */
  const choices = useRef(0);
  // The model of a task that is there already never changes by itself.
  const [isModelChosen, setModelChosen] = useState(task !== undefined);
  const server = useServerCatalogue(own.executionTarget);
  const settings = useFittingModel(own, isModelChosen, server.models);

  const moveTo = (next: TaskSettings) => {
    choices.current += 1;
    left.set(placeIdOf(settings.executionTarget), settings);
    setOwn(whileAway(next));
  };
  const onChange: ChangeTaskSettings = change => {
    if (change.modelId !== undefined) setModelChosen(true);
    setOwn(before => withChange(before, change));
  };
  const served = server.models?.find(model => serverModelId(model) === settings.modelId);
  return {
    settings,
    server,
    /** Undefined while nobody has more of it than the name. */
    model: server.connection ? served?.info : models.find(({ id }) => id === settings.modelId),
    onChange,
    onProject: (key: string | null) => moveTo(taskSetup.forProject(settings, key)),
    /** Fails when the place can't tell where the task would work there. */
    async onPlace(placeId: string): Promise<void> {
      choices.current += 1;
      const choice = choices.current;
      const next = left.get(placeId) ?? (await taskSetup.forPlace(settings, placeId));
      if (choice === choices.current) moveTo(next);
    },
    /** The same task, as its server knows it by now. */
    onPrepared: setOwn,
  };
}

/** Nobody is there to answer: agents of this computer are isolated, and servers know only our own. */
function whileAway(settings: TaskSettings): TaskSettings {
  if (runsLocally(settings.executionTarget)) return unattendedSettings(settings);
  return { ...settings, agent: isPlanMode(settings) ? PLAN_AGENT : DEFAULT_AGENT };
}

/** Follows catalogue, balance and quota, or what the server offers, until the user has chosen a model. */
function useFittingModel(
  settings: TaskSettings,
  isChosen: boolean,
  served: readonly RemoteModelEntry[] | null,
): TaskSettings {
  const models = useStore(state => state.models);
  const balance = useStore(state => state.balance);
  const chosen = useStore(state => state.settings.defaultTask.modelId);
  const onServer = !runsLocally(settings.executionTarget);
  // Servers choose no model for a task that names none.
  if (isChosen && !(onServer && settings.modelId === '')) return settings;
  if (onServer) {
    const isOffered = served?.some(model => serverModelId(model) === settings.modelId);
    const offered = served && !isOffered ? serverModelChoice(served, chosen) : undefined;
    return offered === undefined ? settings : { ...settings, modelId: offered };
  }
  const modelId = chooseDraftModel({
    current: settings.modelId,
    models,
    available: balance?.available ?? null,
    quota: balance?.freeQuota ?? null,
    picked: false,
    chosen,
    implicit: true,
  });
  return modelId === null ? settings : { ...settings, modelId };
}
