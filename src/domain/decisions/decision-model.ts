/** Which model writes what the user would otherwise have to: an answer, a title. */

import type { RouterModel } from '../account/router-records.ts';
import { DEFAULT_MODEL_ID, implicitDefaultModel } from '../models/model-choice.ts';
import type { AgentProfile } from '../settings/settings-document.ts';
import { reasoningEffortFor, routerModelId } from '../tasks/task-defaults.ts';
import {
  executionTargetOf,
  REASONING_EFFORTS,
  type ReasoningEffort,
  type TaskSettings,
} from '../tasks/task-settings.ts';

export interface DecisionModel {
  readonly modelId: string;
  /** Null: none is asked for. */
  readonly reasoningEffort: ReasoningEffort | null;
}

/** What the agent leaves open is taken from the chat, then from the catalogue. */
export function decisionModel(
  agent: Pick<AgentProfile, 'modelId' | 'reasoningEffort'>,
  chat: TaskSettings | null | undefined,
  models: readonly RouterModel[],
): DecisionModel {
  const modelId = agent.modelId || inheritedModelId(chat, models);
  const model = models.find(({ id }) => id === modelId);
  const selected = agent.reasoningEffort ?? chat?.reasoningEffort ?? null;
  const effort = model ? reasoningEffortFor(model, selected) : null;
  return { modelId, reasoningEffort: REASONING_EFFORTS.find(known => known === effort) ?? null };
}

function inheritedModelId(
  chat: TaskSettings | null | undefined,
  models: readonly RouterModel[],
): string {
  const modelId = chat?.modelId || implicitDefaultModel(models, null)?.id || DEFAULT_MODEL_ID;
  const isOnServer = chat && executionTargetOf(chat).kind === 'remote';
  return isOnServer ? routerModelId(modelId) : modelId;
}
