/** The router's record of a model, as the application keeps it. */

import type { RouterModel, RouterProtocol } from '../../../domain/account/router-records.ts';
import { modelVendor } from '../../../domain/models/model-vendor.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { decimalOf, listOf, textOr } from './record-values.ts';

const DEFAULT_MODEL_CONTEXT_LENGTH = 8192;
const DEFAULT_MODEL_MAX_OUTPUT_TOKENS = 4096;

const PROTOCOLS: readonly unknown[] = [
  'chat_completions',
  'responses',
  'messages',
] satisfies RouterProtocol[];
const PLAIN_DECIMAL = /^\d+(\.\d+)?$/;
/** Prices of one token are so small that JavaScript would write them with an exponent. */
const PLAIN_NUMBER = { useGrouping: false, maximumFractionDigits: 20 } as const;

/** Null for what is no model: without an id nobody could ask for it. */
export function projectModel(value: unknown): RouterModel | null {
  if (!isRecord(value) || typeof value.id !== 'string') return null;
  const { id } = value;
  const name = textOr(value.name, '') || id;
  const provider = recordOr(value.top_provider);
  const pricing = recordOr(value.pricing);
  const architecture = recordOr(value.architecture);
  const parameters = listOf(value.supported_parameters);
  const freeOf = value.is_free === true && textOr(value.free_of, '');
  return {
    id,
    name,
    vendor: modelVendor(id, name),
    description: textOr(value.description, ''),
    contextLength:
      sizeOf(value.context_length) ??
      sizeOf(provider.context_length) ??
      DEFAULT_MODEL_CONTEXT_LENGTH,
    maxOutputTokens: sizeOf(provider.max_completion_tokens) ?? DEFAULT_MODEL_MAX_OUTPUT_TOKENS,
    pricing: { prompt: priceOf(pricing.prompt), completion: priceOf(pricing.completion) },
    tools: parameters.includes('tools'),
    images: listOf(architecture.input_modalities).includes('image'),
    reasoningEfforts: listOf(value.reasoning_efforts).filter(effort => typeof effort === 'string'),
    available: true,
    ...(value.is_free === true && { free: true }),
    ...(freeOf && { freeOf }),
    ...(value.is_default === true && { default: true }),
    ...(Array.isArray(value.supported_protocols) && {
      protocols: [...new Set(value.supported_protocols.filter(isProtocol))],
    }),
    ...(isSpeechToText(value) && {
      kind: 'transcription',
      transcription: {
        pricePerMinute: minutePriceOf(value),
        diarization: value.diarization === true || parameters.includes('diarization'),
      },
    }),
  };
}

type RouterRecord = Readonly<Record<string, unknown>>;

function recordOr(value: unknown): RouterRecord {
  return isRecord(value) ? value : {};
}

function sizeOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}

function priceOf(value: unknown): string {
  const price = typeof value === 'number' ? value.toLocaleString('en-US', PLAIN_NUMBER) : value;
  return typeof price === 'string' && PLAIN_DECIMAL.test(price) ? price : '0';
}

function isProtocol(value: unknown): value is RouterProtocol {
  return PROTOCOLS.includes(value);
}

function isSpeechToText(model: RouterRecord): boolean {
  return (
    model.kind === 'transcription' ||
    listOf(recordOr(model.architecture).output_modalities).includes('transcription') ||
    listOf(model.supported_protocols).includes('transcriptions')
  );
}

function minutePriceOf(model: RouterRecord): number | null {
  const pricing = recordOr(model.pricing);
  const price = decimalOf(pricing.per_minute ?? pricing.audio_minute ?? model.price_per_minute);
  return price !== null && price >= 0 ? price : null;
}
