/**
 * Speech models that are tiny and still run through the real library. They hear speakers by a high tone
 * under the voice, take every language for Russian, and always understand the same words.
 */
import type { RecognizerName } from '../../../src/main/services/calls/speech/engine/speech-engine.ts';
import { type Graph, onnxModel, type Tensor } from './onnx.ts';

const SAMPLE_RATE = 16_000;
/** Of the three speakers, in Hz. */
export const SPEAKER_TONES = [5000, 6000, 7000] as const;

const RECEPTIVE_FIELD = 991;
const RECEPTIVE_SHIFT = 270;

/** The loudness of each speaker's tone tells who speaks. */
export function segmentationModel(): Uint8Array {
  const tones = SPEAKER_TONES.flatMap(tone => [wave(tone, Math.cos), wave(tone, Math.sin)]);
  // Nobody, one of the three, or two at once, which never happens.
  const scores = [
    [0, 0, 0, 0, 0, 0],
    [1, 1, 0, 0, 0, 0],
    [0, 0, 1, 1, 0, 0],
    [0, 0, 0, 0, 1, 1],
    ...[0, 0, 0].map(() => [0, 0, 0, 0, 0, 0]),
  ];
  return onnxModel({
    inputs: [{ name: 'x', type: 'float', shape: ['N', 1, 'T'] }],
    outputs: [{ name: 'y', type: 'float', shape: ['N', 'F', 7] }],
    constants: {
      tones: { dims: [6, 1, RECEPTIVE_FIELD], values: tones.flat() },
      scores: { dims: [7, 6, 1], values: scores.flat() },
      bias: { dims: [7], values: [1e-5, 0, 0, 0, -1, -1, -1] },
    },
    nodes: [
      {
        op: 'Conv',
        inputs: ['x', 'tones'],
        outputs: ['heard'],
        attributes: { strides: [RECEPTIVE_SHIFT] },
      },
      { op: 'Mul', inputs: ['heard', 'heard'], outputs: ['loudness'] },
      { op: 'Conv', inputs: ['loudness', 'scores', 'bias'], outputs: ['classes'] },
      {
        op: 'Transpose',
        inputs: ['classes'],
        outputs: ['y'],
        attributes: { perm: [0, 2, 1] },
      },
    ],
    metadata: {
      num_speakers: 3,
      powerset_max_classes: 2,
      num_classes: 7,
      sample_rate: SAMPLE_RATE,
      window_size: 10 * SAMPLE_RATE,
      receptive_field_size: RECEPTIVE_FIELD,
      receptive_field_shift: RECEPTIVE_SHIFT,
    },
  });
}

/** A voice is known by how loud it is at each high pitch, where the tones of the speakers are. */
export function embeddingModel(): Uint8Array {
  const bands = 80;
  const high = 62;
  return onnxModel({
    inputs: [{ name: 'x', type: 'float', shape: ['N', 'T', bands] }],
    outputs: [{ name: 'y', type: 'float', shape: ['N', bands - high] }],
    constants: { from: whole([high]), to: whole([bands]), axis: whole([2]) },
    nodes: [
      { op: 'Slice', inputs: ['x', 'from', 'to', 'axis'], outputs: ['logarithms'] },
      { op: 'Exp', inputs: ['logarithms'], outputs: ['loudness'] },
      {
        op: 'ReduceMean',
        inputs: ['loudness'],
        outputs: ['y'],
        attributes: { axes: [1], keepdims: 0 },
      },
    ],
    metadata: {
      framework: 'wespeaker',
      output_dim: bands - high,
      sample_rate: SAMPLE_RATE,
      normalize_samples: 1,
      language: 'English',
    },
  });
}

export interface RecognizerFiles {
  readonly encoder: Uint8Array;
  readonly decoder: Uint8Array;
  readonly joiner: Uint8Array;
  readonly tokens: string;
}

/** Whatever it hears, one token follows the other. */
export function recognizerModel(tokens: readonly string[], name: RecognizerName): RecognizerFiles {
  const isGigaam = name === 'gigaam';
  const features = isGigaam ? 64 : 128;
  const blank = tokens.length;
  const size = blank + 1;
  // After the blank comes the first, after the last the blank.
  const next = Array.from({ length: size }, (_, token) => (token + 1) % size);
  const table = next.flatMap(following =>
    Array.from({ length: size }, (_, token) => (token === following ? 10 : 0)),
  );
  const states = ['h', 'c'].map(name => ({
    name,
    type: 'float' as const,
    shape: [1, 'N', 4],
  }));
  const encoder: Graph = {
    inputs: [
      { name: 'audio_signal', type: 'float', shape: ['N', features, 'T'] },
      { name: 'length', type: 'int64', shape: ['N'] },
    ],
    outputs: [
      { name: 'outputs', type: 'float', shape: ['N', features, 'T'] },
      { name: 'encoded_lengths', type: 'int64', shape: ['N'] },
    ],
    constants: {},
    nodes: [
      { op: 'Identity', inputs: ['audio_signal'], outputs: ['outputs'] },
      { op: 'Identity', inputs: ['length'], outputs: ['encoded_lengths'] },
    ],
    metadata: {
      vocab_size: blank,
      subsampling_factor: 4,
      normalize_type: isGigaam ? '' : 'per_feature',
      pred_rnn_layers: 1,
      pred_hidden: 4,
      is_giga_am: isGigaam ? 1 : 0,
      feat_dim: features,
    },
  };
  const decoder: Graph = {
    inputs: [
      { name: 'targets', type: 'int32', shape: ['N', 1] },
      { name: 'target_length', type: 'int32', shape: ['N'] },
      ...states,
    ],
    outputs: [
      { name: 'outputs', type: 'float', shape: ['N', size, 1] },
      { name: 'prednet_lengths', type: 'int32', shape: ['N'] },
      ...states.map(state => ({ ...state, name: `${state.name}_next` })),
    ],
    constants: { table: { dims: [size, size], values: table } },
    nodes: [
      { op: 'Gather', inputs: ['table', 'targets'], outputs: ['following'] },
      {
        op: 'Transpose',
        inputs: ['following'],
        outputs: ['outputs'],
        attributes: { perm: [0, 2, 1] },
      },
      { op: 'Identity', inputs: ['target_length'], outputs: ['prednet_lengths'] },
      { op: 'Identity', inputs: ['h'], outputs: ['h_next'] },
      { op: 'Identity', inputs: ['c'], outputs: ['c_next'] },
    ],
    metadata: {},
  };
  const joiner: Graph = {
    inputs: [
      { name: 'encoder_outputs', type: 'float', shape: ['N', features, 1] },
      { name: 'decoder_outputs', type: 'float', shape: ['N', size, 1] },
    ],
    outputs: [{ name: 'outputs', type: 'float', shape: ['N', 1, 1, size] }],
    constants: {
      nothing: { dims: [1], values: [0] },
      shape: whole([-1, 1, 1, size]),
    },
    nodes: [
      {
        op: 'ReduceMean',
        inputs: ['encoder_outputs'],
        outputs: ['heard'],
        attributes: { axes: [1, 2], keepdims: 1 },
      },
      { op: 'Mul', inputs: ['heard', 'nothing'], outputs: ['ignored'] },
      { op: 'Add', inputs: ['decoder_outputs', 'ignored'], outputs: ['scores'] },
      { op: 'Reshape', inputs: ['scores', 'shape'], outputs: ['outputs'] },
    ],
    metadata: {},
  };
  const listed = [...tokens, '<blk>'].map((token, id) => `${token} ${id}`);
  return {
    encoder: onnxModel(encoder),
    decoder: onnxModel(decoder),
    joiner: onnxModel(joiner),
    tokens: `${listed.join('\n')}\n`,
  };
}

function wave(tone: number, shape: (angle: number) => number): number[] {
  return Array.from(
    { length: RECEPTIVE_FIELD },
    (_, at) => shape((2 * Math.PI * tone * at) / SAMPLE_RATE) / RECEPTIVE_FIELD,
  );
}

function whole(values: readonly number[]): Tensor {
  return { dims: [values.length], values, whole: true };
}

/** Gives every language the same score but Russian. */
export function languageModel(): { readonly encoder: Uint8Array; readonly decoder: Uint8Array } {
  const layers = 1;
  const state = 4;
  const context = 8;
  const vocabulary = 8;
  const cache = (name: string, length: number | string) => ({
    name,
    type: 'float' as const,
    shape: [layers, 'N', length, state],
  });
  const codes = ['en', 'ru', 'de'];
  const encoder: Graph = {
    inputs: [{ name: 'mel', type: 'float', shape: ['N', 80, 'T'] }],
    outputs: [cache('n_layer_cross_k', 'A'), cache('n_layer_cross_v', 'A')],
    constants: {
      nothing: { dims: [layers, 1, 1, state], values: Array(state).fill(0) },
    },
    nodes: [
      {
        op: 'ReduceMean',
        inputs: ['mel'],
        outputs: ['mean'],
        attributes: { axes: [1, 2], keepdims: 1 },
      },
      ...['k', 'v'].map(name => ({
        op: 'Mul',
        inputs: ['mean', 'nothing'],
        outputs: [`n_layer_cross_${name}`],
      })),
    ],
    metadata: {
      model_type: 'whisper-tiny',
      n_mels: 80,
      n_text_layer: layers,
      n_text_ctx: context,
      n_text_state: state,
      n_vocab: vocabulary,
      sot: 0,
      eot: 1,
      blank_id: 2,
      translate: 2,
      transcribe: 2,
      no_speech: 2,
      no_timestamps: 2,
      is_multilingual: 1,
      sot_sequence: '0,4,2',
      all_language_tokens: codes.map((_, at) => at + 3).join(','),
      all_language_codes: codes.join(','),
    },
  };
  const decoder: Graph = {
    inputs: [
      { name: 'tokens', type: 'int64', shape: ['N', 'L'] },
      cache('in_n_layer_self_k_cache', context),
      cache('in_n_layer_self_v_cache', context),
      cache('n_layer_cross_k', 'A'),
      cache('n_layer_cross_v', 'A'),
      { name: 'offset', type: 'int64', shape: [1] },
    ],
    outputs: [
      { name: 'logits', type: 'float', shape: ['N', 'L', vocabulary] },
      cache('out_n_layer_self_k_cache', context),
      cache('out_n_layer_self_v_cache', context),
    ],
    constants: {
      scores: {
        dims: [vocabulary, vocabulary],
        values: Array.from({ length: vocabulary ** 2 }, (_, at) =>
          at % vocabulary === codes.indexOf('ru') + 3 ? 10 : 0,
        ),
      },
    },
    nodes: [
      { op: 'Gather', inputs: ['scores', 'tokens'], outputs: ['logits'] },
      ...['k', 'v'].map(name => ({
        op: 'Identity',
        inputs: [`in_n_layer_self_${name}_cache`],
        outputs: [`out_n_layer_self_${name}_cache`],
      })),
    ],
    metadata: {},
  };
  return { encoder: onnxModel(encoder), decoder: onnxModel(decoder) };
}
