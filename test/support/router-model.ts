import type { RouterModel } from '../../src/domain/router-records.ts';

/** A model that agents can use, with nothing else to say for itself. */
export function routerModel(id: string, fields: Partial<RouterModel> = {}): RouterModel {
  return {
    id,
    name: id,
    vendor: 'maker',
    description: '',
    contextLength: 1,
    maxOutputTokens: 1,
    pricing: { prompt: '0', completion: '0' },
    tools: true,
    images: false,
    reasoningEfforts: [],
    available: true,
    ...fields,
  };
}
