/** The settings of the task in the editor. Nothing of them is saved before the user says so. */
import { useState } from 'react';
import { chooseDraftModel } from '../../../src/application/models/choose-draft-model.ts';
import { withChange } from '../../../src/application/tasks/settings-change.ts';
import { settingsForPlace } from '../../../src/application/tasks/task-places.ts';
import {
  type ScheduledTask,
  unattendedSettings,
} from '../../../src/domain/schedules/scheduled-tasks.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import type { ChangeTaskSettings } from '../../tasks/use-task-settings-change.ts';

export function useDraftSettings(task: ScheduledTask | undefined) {
  const { taskSetup } = useApp();
  const defaults = useStore(state => state.settings.defaultTask);
  const models = useStore(state => state.models);
  const [own, setOwn] = useState(() =>
    unattendedSettings(task?.settings ?? settingsForPlace(defaults, { kind: 'local' }, defaults)),
  );
  // The model of a task that is there already never changes by itself.
  const [isModelChosen, setModelChosen] = useState(task !== undefined);
  const settings = useFittingModel(own, isModelChosen);

  const onChange: ChangeTaskSettings = change => {
    if (change.modelId !== undefined) setModelChosen(true);
    setOwn(before => withChange(before, change));
  };
  return {
    settings,
    /** Undefined while the catalogue doesn't have it. */
    model: models.find(({ id }) => id === settings.modelId),
    onChange,
    onProject: (key: string | null) =>
      setOwn(before => unattendedSettings(taskSetup.forProject(before, key))),
  };
}

/** Follows catalogue, balance and quota until the user has chosen a model. */
function useFittingModel(settings: TaskSettings, isChosen: boolean): TaskSettings {
  const models = useStore(state => state.models);
  const balance = useStore(state => state.balance);
  const chosen = useStore(state => state.settings.defaultTask.modelId);
  if (isChosen) return settings;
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
