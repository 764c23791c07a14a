import type { RouterModel } from '../../src/domain/account/router-records.ts';
import { modelDisplayName, serverModelId } from '../../src/domain/models/model-choice.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useStore } from '../app/app-context.tsx';
import { useServerModels } from './use-server-models.ts';

export interface TaskModel {
  /** Undefined also for a model of which its server tells no more than the name. */
  readonly model: RouterModel | undefined;
  readonly name: string | null;
}

/** What is known of a task's model, by its server or else by the account's catalogue. */
export function useTaskModel({ modelId, executionTarget }: TaskSettings): TaskModel {
  const catalogue = useStore(state => state.models);
  const { models } = useServerModels(executionTarget);
  const served = models.find(model => serverModelId(model) === modelId);
  return {
    model: served?.info ?? catalogue.find(({ id }) => id === modelId),
    name: modelDisplayName(modelId, catalogue, models),
  };
}
