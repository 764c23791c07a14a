/** The router's models in the form of the engine. */
import type { RouterModel } from '../../../../domain/router-records.ts';
import type { ReasoningEffort } from '../../../../domain/task-settings.ts';
import type { EngineModelTable } from './engine-config.ts';

export const PROVIDER_ID = 'tarn';

export function buildTarnModelCatalog(
  _models: readonly RouterModel[],
  _effort: ReasoningEffort | null = null,
  _liveSettings = true,
  _selectedModel?: string,
): EngineModelTable {
  throw new Error('engine-model-table-not-built');
}
