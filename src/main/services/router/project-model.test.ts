import { expect, test } from 'vitest';
import { modelVendor } from '../../../domain/models/model-vendor.ts';
import { projectFreeQuota } from './project-credits.ts';
import { projectModel } from './project-model.ts';

test('fills in what a bare record leaves out', () => {
  expect(projectModel({ id: 'm' })).toEqual({
    id: 'm',
    name: 'm',
    vendor: 'other',
    description: '',
    contextLength: 8192,
    maxOutputTokens: 4096,
    pricing: { prompt: '0', completion: '0' },
    tools: false,
    images: false,
    reasoningEfforts: [],
    available: true,
  });
  expect([null, [], 'm', { name: 'm' }].map(projectModel)).toEqual([null, null, null, null]);
});

test.each([
  [{ is_free: 'true', free_of: 'x', is_default: 1 }, {}],
  [
    { is_free: true, free_of: 'x' },
    { free: true, freeOf: 'x' },
  ],
  [{ supported_protocols: ['responses', 'telepathy', 'responses'] }, { protocols: ['responses'] }],
  [{ context_length: 0, top_provider: { context_length: 9 } }, { contextLength: 9 }],
  [
    { pricing: { prompt: 0.00000015, completion: '1e-7' } },
    { pricing: { prompt: '0.00000015', completion: '0' } },
  ],
  [
    { supported_protocols: ['transcriptions'], pricing: { audio_minute: ' 0.006 ' } },
    {
      protocols: [],
      kind: 'transcription',
      transcription: { pricePerMinute: 0.006, diarization: false },
    },
  ],
  [
    { kind: 'transcription', price_per_minute: -1, supported_parameters: ['diarization'] },
    { kind: 'transcription', transcription: { pricePerMinute: null, diarization: true } },
  ],
])('reads %j as %j', (record, fields) => {
  expect(projectModel({ id: 'm', ...record })).toEqual({ ...projectModel({ id: 'm' }), ...fields });
});

test.each([
  [
    { limit: '10', used: 3.9, resets_at: 'soon' },
    { limit: 10, used: 3, remaining: 7 },
  ],
  [
    { limit: 10, used: 30 },
    { limit: 10, used: 30, remaining: 0 },
  ],
  [
    { limit: 10, remaining: 99 },
    { limit: 10, used: 0, remaining: 10 },
  ],
])('reads the free quota %j', (record, counts) => {
  expect(projectFreeQuota(record)).toEqual({ ...counts, periodStart: '', resetsAt: '' });
});

test('there is no free quota without a limit', () => {
  expect([{ limit: ' ' }, { limit: null }, null].map(projectFreeQuota)).toEqual([null, null, null]);
});

test.each([
  ['maker/o3-mini', 'openai'],
  ['maker/solo3', 'other'],
  ['deepseek-r1-distill-qwen', 'deepseek'],
  ['Z.AI/air', 'zai'],
])('%s is a model of %s', (id, vendor) => {
  expect(modelVendor(id, '')).toBe(vendor);
});
