/** The speech models that this build knows. `npm run pin` finds out their digests. */
import { PINNED_FILES, type PinnedFiles } from '../../../../../shared/build-settings.ts';
import { checkManifest, type ModelEntry, type ModelsManifest } from './models-manifest.ts';

const VERSION = 1;

/** Begins the names of pinned speech models; their path follows. */
export const PINNED_MODELS = 'speech-models/';

/** Of every file the one export that we know to work: its size tells it from others of its name. */
export const MODEL_FILES: readonly Pick<ModelEntry, 'role' | 'path' | 'size'>[] = [
  { role: 'vad', path: 'vad/silero_vad.onnx', size: 643_854 },
  { role: 'languageEncoder', path: 'lid/tiny-encoder.int8.onnx', size: 12_937_772 },
  { role: 'languageDecoder', path: 'lid/tiny-decoder.int8.onnx', size: 89_855_401 },
  { role: 'languageTokens', path: 'lid/tiny-tokens.txt', size: 816_730 },
  { role: 'gigaamEncoder', path: 'gigaam/encoder.int8.onnx', size: 224_570_820 },
  { role: 'gigaamDecoder', path: 'gigaam/decoder.onnx', size: 4_600_132 },
  { role: 'gigaamJoiner', path: 'gigaam/joiner.onnx', size: 2_712_896 },
  { role: 'gigaamTokens', path: 'gigaam/tokens.txt', size: 13_354 },
  { role: 'parakeetEncoder', path: 'parakeet/encoder.int8.onnx', size: 652_282_294 },
  { role: 'parakeetDecoder', path: 'parakeet/decoder.int8.onnx', size: 11_845_274 },
  { role: 'parakeetJoiner', path: 'parakeet/joiner.int8.onnx', size: 6_355_277 },
  { role: 'parakeetTokens', path: 'parakeet/tokens.txt', size: 93_939 },
  { role: 'segmentation', path: 'diarization/segmentation.int8.onnx', size: 1_540_506 },
  { role: 'embedding', path: 'diarization/embedding.onnx', size: 26_530_550 },
];

/** Null until all files are pinned: nothing is downloaded that we can't check. */
export function pinnedManifest(pinned: PinnedFiles): ModelsManifest | null {
  const files = MODEL_FILES.flatMap(({ role, path }) => {
    const file = pinned[PINNED_MODELS + path];
    return file ? [{ role, path, url: file.url, size: file.size, sha256: file.sha256 }] : [];
  });
  if (files.length < MODEL_FILES.length) return null;
  return checkManifest({ version: VERSION, files });
}

export const SPEECH_MODELS: ModelsManifest | null = pinnedManifest(PINNED_FILES);
