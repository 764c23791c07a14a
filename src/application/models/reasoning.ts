/** How hard a model may be asked to think, and what that is called. */
import type { RouterModel } from '../../domain/account/router-records.ts';
import { modelSupportsReasoning, reasoningEffortFor } from '../../domain/tasks/task-defaults.ts';
import {
  REASONING_EFFORTS,
  type ReasoningEffort,
  type TaskSettings,
} from '../../domain/tasks/task-settings.ts';
import type { Translator } from '../texts/translator.ts';

type Model = Pick<RouterModel, 'reasoningEfforts'>;

export interface ReasoningLevels {
  /** In the model's order; empty for a model that doesn't reason. */
  readonly efforts: readonly ReasoningEffort[];
  /** The level that the model is asked for. */
  readonly reasoning: ReasoningEffort | null;
}

/** The router may name levels that the settings of a task can't hold: they are not offered. */
export function reasoningLevels(
  model: Model | null | undefined,
  effort: ReasoningEffort | null,
): ReasoningLevels {
  const known = { reasoningEfforts: model?.reasoningEfforts.filter(isKnownEffort) ?? [] };
  if (!modelSupportsReasoning(known)) return { efforts: [], reasoning: null };
  const offered = known.reasoningEfforts;
  const reasoning = reasoningEffortFor(known, effort);
  return {
    efforts: offered.includes('none') ? offered : ['none', ...offered],
    reasoning: isKnownEffort(reasoning) ? reasoning : null,
  };
}

/** The change that gives a task the model, with as much of its effort as the model offers. */
export function modelChange(
  model: Model & Pick<RouterModel, 'id'>,
  effort: ReasoningEffort | null,
): Pick<TaskSettings, 'modelId' | 'reasoningEffort'> {
  return { modelId: model.id, reasoningEffort: reasoningLevels(model, effort).reasoning };
}

export function reasoningLabel(
  t: Translator,
  model: Model | null | undefined,
  effort: ReasoningEffort | null,
): string | null {
  const { reasoning } = reasoningLevels(model, effort);
  return reasoning && t(`reasoning.${reasoning}`);
}

function isKnownEffort(effort: string | null): effort is ReasoningEffort {
  return REASONING_EFFORTS.some(known => known === effort);
}
