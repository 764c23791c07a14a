/** A whole set of small speech models, with the detector that people really use. */
import { hash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { MANIFEST_FILE } from '../../../src/main/services/calls/speech/models/installed-models.ts';
import {
  type ModelsManifest,
  manifestDigest,
  modelPath,
} from '../../../src/main/services/calls/speech/models/models-manifest.ts';
import { MODEL_FILES } from '../../../src/main/services/calls/speech/models/speech-models.ts';
import { VERIFIED_MARK } from '../../../src/main/services/calls/speech/models/sync-models.ts';
import {
  embeddingModel,
  languageModel,
  recognizerModel,
  segmentationModel,
} from './small-models.ts';

/** What the recognisers always understand. */
export const HEARD_RUSSIAN = 'Привет, как дела?';
export const HEARD_OTHERWISE = 'Hello there, friend.';

/** Brought by the set-up for tests. */
const SPEECH_DETECTOR = join(import.meta.dirname, '../../../node_modules/.speech-detector.onnx');

export type ModelSet = ReadonlyMap<string, Uint8Array | string>;

/** Each file under its role. */
export function smallModels(): ModelSet {
  const language = languageModel();
  return new Map<string, Uint8Array | string>([
    ['vad', readFileSync(SPEECH_DETECTOR)],
    ['segmentation', segmentationModel()],
    ['embedding', embeddingModel()],
    ['languageEncoder', language.encoder],
    ['languageDecoder', language.decoder],
    ['languageTokens', 'unused'],
    ...recognizer('gigaam', ['▁При', 'вет', ',', '▁как', '▁дела', '?']),
    ...recognizer('parakeet', ['▁Hello', '▁there', ',', '▁fr', 'iend', '.']),
  ]);
}

export function manifestOf(models: ModelSet, site = 'https://models.test'): ModelsManifest {
  return {
    version: 1,
    files: MODEL_FILES.map(({ role, path }) => {
      const bytes = Buffer.from(models.get(role) ?? '');
      const sha256 = hash('sha256', bytes);
      return { role, path, url: `${site}/${path}`, size: bytes.length, sha256 };
    }),
  };
}

/** Puts the set into the folder as a finished download leaves it. */
export function installSmallModels(root: string, models = smallModels()): ModelsManifest {
  const manifest = manifestOf(models);
  for (const entry of manifest.files) {
    const file = modelPath(root, entry);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, models.get(entry.role) ?? '');
  }
  writeFileSync(join(root, MANIFEST_FILE), JSON.stringify(manifest));
  writeFileSync(join(root, VERIFIED_MARK), `${manifestDigest(manifest)}\n`);
  return manifest;
}

function recognizer(name: 'gigaam' | 'parakeet', tokens: readonly string[]) {
  const { encoder, decoder, joiner, tokens: list } = recognizerModel(tokens, name);
  return [
    [`${name}Encoder`, encoder],
    [`${name}Decoder`, decoder],
    [`${name}Joiner`, joiner],
    [`${name}Tokens`, list],
  ] as const;
}
