/** The models as the profile keeps them, so that there is a list before the router answers. */
import { z } from 'zod';
import type { RouterModel } from '../../../domain/account/router-records.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { listOf } from '../router/record-values.ts';
import { readProfileSetting, saveProfileSetting } from '../store/profile-settings.ts';
import type { Store } from '../store/store.ts';

const CHAT_MODELS = 'catalog';
const TRANSCRIPTION_MODELS = 'catalogTranscription';

export interface Catalogue {
  readonly chat: readonly RouterModel[];
  readonly transcription: readonly RouterModel[];
}

const storedModel: z.ZodType<RouterModel> = z.object({
  id: z.string(),
  name: z.string(),
  vendor: z.string(),
  description: z.string(),
  contextLength: z.number(),
  maxOutputTokens: z.number(),
  pricing: z.object({ prompt: z.string(), completion: z.string() }),
  tools: z.boolean(),
  images: z.boolean(),
  reasoningEfforts: z.array(z.string()),
  available: z.boolean(),
  free: z.literal(true).exactOptional(),
  freeOf: z.string().exactOptional(),
  default: z.literal(true).exactOptional(),
  protocols: z.array(z.enum(['chat_completions', 'responses', 'messages'])).exactOptional(),
  kind: z.literal('transcription').exactOptional(),
  transcription: z
    .object({ pricePerMinute: z.number().nullable(), diarization: z.boolean() })
    .exactOptional(),
});

export function readCatalogue(store: Store): Catalogue {
  return {
    // Older versions kept both kinds in one list.
    chat: storedModels(store, CHAT_MODELS).filter(model => model.kind !== 'transcription'),
    transcription: storedModels(store, TRANSCRIPTION_MODELS),
  };
}

export function saveCatalogue(store: Store, { chat, transcription }: Catalogue): void {
  store.atomic(() => {
    saveProfileSetting(store, CHAT_MODELS, chat);
    saveProfileSetting(store, TRANSCRIPTION_MODELS, transcription);
  });
}

/** The models that the user's settings and chats name, deleted chats too: those may come back. */
export function referencedModels(store: Store): ReadonlySet<unknown> {
  const stored = readProfileSetting(store, 'settings', {});
  const { defaultTask, favouriteModels, agents } = isRecord(stored) ? stored : {};
  const named = [defaultTask, ...listOf(agents)].map(entry => isRecord(entry) && entry.modelId);
  return new Set([...named, ...listOf(favouriteModels), ...store.chatModelIds()]);
}

function storedModels(store: Store, key: string): RouterModel[] {
  return listOf(readProfileSetting(store, key, [])).flatMap(entry => {
    const model = storedModel.safeParse(entry);
    return model.success ? [model.data] : [];
  });
}
