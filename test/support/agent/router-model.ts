import type { FreeQuota, RouterModel } from '../../../src/domain/account/router-records.ts';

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

/** It is renewed on 15 January, in whichever time zone the test runs. */
export function freeQuota(remaining: number, limit = 1000): FreeQuota {
  const period = { periodStart: '2029-12-15T12:00:00', resetsAt: '2030-01-15T12:00:00' };
  return { limit, used: limit - remaining, remaining, ...period };
}
