/** Puts together what records, transcribes and keeps calls. */
import type { RouterModel } from '../../../domain/account/router-records.ts';
import type { TranscriptionOffer } from '../../../domain/calls/transcription-state.ts';
import { noModels, noQueue, noWorker } from '../../services/calls/service/absent-parts.ts';
import { TranscriptionService } from '../../services/calls/service/transcription-service.ts';
import { log } from '../../services/log/log.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { Previews } from '../../services/previews/previews.ts';
import type { Account } from '../account/account.ts';
import type { Profile } from '../open-profile.ts';
import { captureFor, recordingWith } from './call-recording.ts';

export interface TranscriptionServices
  extends Pick<Profile, 'platform' | 'userData' | 'machineData' | 'settings' | 'send'> {
  readonly auth: Pick<Account['auth'], 'current'>;
  readonly key: Account['key'];
  readonly account: Account;
  readonly catalog: CatalogService;
  readonly previews: Previews;
}

export async function openTranscription(
  { auth, catalog, platform, previews, send, settings }: TranscriptionServices,
  dir: string,
): Promise<TranscriptionService> {
  const capture = captureFor(platform);
  const service = await TranscriptionService.open({
    dir,
    capture,
    models: noModels,
    worker: noWorker,
    threads: 1,
    hardware: () => Promise.reject(new Error('local-unavailable')),
    hasLiveDrafts: false,
    serverOffer: () => transcriptionOffer(catalog.transcriptionModels()),
    isSignedIn: () => auth.current().kind === 'signed-in',
    recording: recordingWith({ platform, settings }, capture),
    queue: () => noQueue,
    serve: (folder, name) => previews.openRecording(folder, name),
    unserve: folder => previews.revokeRecording(folder),
    emit: event => send({ port: 'transcription', event }),
    log,
  });
  catalog.subscribe(() => service.catalogChanged());
  return service;
}

/** The first that can be had. */
export function transcriptionOffer(models: readonly RouterModel[]): TranscriptionOffer | null {
  const model = models.find(({ available }) => available);
  if (!model) return null;
  const { pricePerMinute = null, diarization = false } = model.transcription ?? {};
  return { modelId: model.id, pricePerMinute, diarization };
}
