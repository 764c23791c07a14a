/** The models that the stand-in offers, in the router's own form. One of each kind that matters. */
import type { Json } from './protocols/protocol.ts';

export interface ModelRecord extends Json {
  readonly id: string;
  /** Prices of one token, as decimal texts. */
  readonly pricing: { readonly prompt?: string; readonly completion?: string } & Json;
}

const TALKS = { input_modalities: ['text'], output_modalities: ['text'] };
const SEES = { input_modalities: ['text', 'image'], output_modalities: ['text'] };
const TOOLS = ['tools', 'tool_choice', 'max_tokens'];

export const STAND_IN_MODELS: readonly ModelRecord[] = [
  {
    id: 'openai/stand-in-large',
    name: 'Stand-in Large',
    description: 'Thinks before it answers, reads images and uses tools. For development.',
    context_length: 200_000,
    top_provider: { context_length: 200_000, max_completion_tokens: 32_000 },
    pricing: { prompt: '0.000003', completion: '0.000015' },
    architecture: SEES,
    supported_parameters: [...TOOLS, 'reasoning'],
    reasoning_efforts: ['low', 'medium', 'high'],
    supported_protocols: ['chat_completions', 'responses'],
    is_default: true,
  },
  {
    id: 'mistral/stand-in-small',
    name: 'Stand-in Small',
    description: 'Uses tools and costs little. For development.',
    context_length: 64_000,
    top_provider: { max_completion_tokens: 8000 },
    pricing: { prompt: '0.0000002', completion: '0.0000006' },
    architecture: TALKS,
    supported_parameters: TOOLS,
    supported_protocols: ['chat_completions'],
  },
  {
    id: 'mistral/stand-in-small-free',
    name: 'Stand-in Small',
    description: 'The free copy of Stand-in Small. For development.',
    context_length: 64_000,
    top_provider: { max_completion_tokens: 8000 },
    pricing: { prompt: '0', completion: '0' },
    architecture: TALKS,
    supported_parameters: TOOLS,
    supported_protocols: ['chat_completions'],
    is_free: true,
    free_of: 'mistral/stand-in-small',
  },
  {
    id: 'anthropic/stand-in-messages',
    name: 'Stand-in Messages',
    description: 'Speaks the messages protocol. For development.',
    context_length: 200_000,
    top_provider: { max_completion_tokens: 16_000 },
    pricing: { prompt: '0.000001', completion: '0.000005' },
    architecture: SEES,
    supported_parameters: TOOLS,
    supported_protocols: ['messages'],
  },
  {
    id: 'qwen/stand-in-words',
    name: 'Stand-in Words',
    description: 'Has no tools, so it can hold a talk but not do a task. For development.',
    context_length: 32_000,
    pricing: { prompt: '0.0000001', completion: '0.0000001' },
    architecture: TALKS,
    supported_parameters: ['max_tokens'],
    supported_protocols: ['chat_completions'],
  },
  {
    id: 'openai/stand-in-transcription',
    name: 'Stand-in Transcription',
    description: 'Hears two people in every recording. For development.',
    kind: 'transcription',
    pricing: { per_minute: '0.006' },
    architecture: { input_modalities: ['audio'], output_modalities: ['transcription'] },
    supported_protocols: ['transcriptions'],
    diarization: true,
  },
];

export function isTranscriptionModel({ kind }: ModelRecord): boolean {
  return kind === 'transcription';
}
