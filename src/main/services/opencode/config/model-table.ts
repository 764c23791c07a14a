/** The router's models as the engine knows them. */
import { toMillionth } from '../../../../domain/account/money.ts';
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import { modelUsableByAgent } from '../../../../domain/models/model-choice.ts';
import {
  modelSupportsReasoning,
  reasoningEffortFor,
} from '../../../../domain/tasks/task-defaults.ts';
import type { ReasoningEffort } from '../../../../domain/tasks/task-settings.ts';
import type { EngineModelEntry, EngineModelTable, ModelOptions } from './engine-config.ts';

/** The client for models that speak the messages protocol. */
export const MESSAGES_NPM = '@ai-sdk/anthropic';

const TOKENS_OF_A_PRICE = 1_000_000;

/** With live settings each prompt chooses its effort; else the task's model has the selected one. */
export function buildTarnModelCatalog(
  models: readonly RouterModel[],
  effort: ReasoningEffort | null = null,
  liveSettings = true,
  selectedModel?: string,
): EngineModelTable {
  const entryOf = (model: RouterModel): EngineModelEntry => ({
    ...modelFacts(model),
    options: !liveSettings && model.id === selectedModel ? selectedEffort(model, effort) : {},
    ...(liveSettings && modelSupportsReasoning(model) && { variants: effortVariants(model) }),
  });
  return Object.fromEntries(
    models.filter(modelUsableByAgent).map(model => [model.id, entryOf(model)]),
  );
}

function modelFacts(model: RouterModel): Omit<EngineModelEntry, 'options' | 'variants'> {
  const { prompt, completion } = model.pricing;
  return {
    name: model.name,
    tool_call: true,
    reasoning: modelSupportsReasoning(model),
    attachment: model.images,
    modalities: { input: model.images ? ['text', 'image'] : ['text'], output: ['text'] },
    limit: { context: model.contextLength, output: model.maxOutputTokens },
    cost: { input: perMillion(prompt), output: perMillion(completion) },
    ...(usesMessages(model) && { provider: { npm: MESSAGES_NPM } }),
  };
}

function perMillion(price: string): number {
  return toMillionth(Number(price) * TOKENS_OF_A_PRICE);
}

function usesMessages({ protocols }: RouterModel): boolean {
  return protocols?.includes('messages') ?? false;
}

function selectedEffort(model: RouterModel, selected: ReasoningEffort | null): ModelOptions {
  const effort = reasoningEffortFor(model, selected);
  return effort === null || effort === 'none' ? {} : effortOptions(model, effort);
}

function effortVariants(model: RouterModel): Readonly<Record<string, ModelOptions>> {
  const efforts = ['none', ...model.reasoningEfforts];
  return Object.fromEntries(efforts.map(effort => [effort, effortOptions(model, effort)]));
}

function effortOptions(model: RouterModel, effort: string): ModelOptions {
  return usesMessages(model) ? messagesEffort(effort) : { reasoningEffort: effort };
}

/** This protocol's client refuses the whole prompt over an effort that it doesn't know. */
function messagesEffort(effort: string): ModelOptions {
  switch (effort) {
    case 'none':
      return { thinking: { type: 'disabled' } };
    case 'minimal':
      return { effort: 'low' };
    case 'low':
    case 'medium':
    case 'high':
    case 'xhigh':
    case 'max':
      return { effort };
    default:
      return {};
  }
}
