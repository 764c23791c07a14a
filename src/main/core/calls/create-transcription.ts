/** Puts together what records, transcribes and keeps calls. */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { speakerLabel } from '../../../domain/calls/speakers.ts';
import { tarnClient } from '../../../shared/tarn-client.ts';
import { TranscriptionQueue } from '../../services/calls/queue/transcription-queue.ts';
import { RemoteEngine } from '../../services/calls/remote/remote-engine.ts';
import {
  providedModels,
  SERVICE_HARDWARE,
  serviceSpeech,
  serviceUrlAllowed,
} from '../../services/calls/remote/service-speech.ts';
import type { SpeechModels } from '../../services/calls/service/service-parts.ts';
import { TranscriptionService } from '../../services/calls/service/transcription-service.ts';
import { defaultThreads } from '../../services/calls/speech/engine/default-threads.ts';
import { assessHardware } from '../../services/calls/speech/hardware/assess-hardware.ts';
import { probeHardware } from '../../services/calls/speech/hardware/probe-hardware.ts';
import { startLive } from '../../services/calls/speech/live/start-live.ts';
import { ModelsManager } from '../../services/calls/speech/models/models-manager.ts';
import type { ModelsManifest } from '../../services/calls/speech/models/models-manifest.ts';
import { noModels } from '../../services/calls/speech/models/no-models.ts';
import { SPEECH_MODELS } from '../../services/calls/speech/models/speech-models.ts';
import { SummaryRunner } from '../../services/calls/summaries/summary-runner.ts';
import { WorkerClient } from '../../services/calls/worker/worker-client.ts';
import { log } from '../../services/log/log.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { Previews } from '../../services/previews/previews.ts';
import type { Account } from '../account/account.ts';
import type { Profile } from '../open-profile.ts';
import { captureFor, recordingWith } from './call-recording.ts';
import { RouterRequests } from './router-requests.ts';

const WORKER = fileURLToPath(
  import.meta.resolve('../../services/calls/worker/transcription-worker.ts'),
);
const MODELS_FOLDER = 'transcription-models';

export interface TranscriptionServices
  extends Pick<Profile, 'platform' | 'userData' | 'machineData' | 'settings' | 'send'> {
  readonly auth: Pick<Account['auth'], 'current'>;
  readonly key: Account['key'];
  readonly account: Account;
  readonly catalog: CatalogService;
  readonly previews: Previews;
}

/** Doesn't start the service. `manifest` lists the speech models; null where there are none to be had. */
export async function createTranscription(
  {
    platform,
    machineData,
    settings,
    auth,
    account,
    catalog,
    previews,
    send,
  }: TranscriptionServices,
  dir: string,
  manifest: ModelsManifest | null = SPEECH_MODELS,
): Promise<TranscriptionService> {
  const { localExecution, forkWorker, openCapturePermissionSettings } = platform;
  let service: TranscriptionService | undefined;
  const capture = captureFor(platform);
  if (localExecution && !manifest) {
    log('transcription: this build has no speech models pinned; only the router can transcribe');
  }
  const serviceEngine = localExecution ? null : serviceEngineFor(platform, account);
  const models: SpeechModels =
    manifest && localExecution
      ? new ModelsManager({
          folder: join(machineData, MODELS_FOLDER),
          manifest,
          onState: () => service?.modelsChanged(),
          log,
        })
      : serviceEngine
        ? providedModels
        : noModels;
  const worker = new WorkerClient({ modulePath: WORKER, fork: forkWorker, log });
  const router = new RouterRequests({ account, catalog, worker });
  const threads = defaultThreads();
  const keepAwake = () => platform.blockSuspension();

  service = await TranscriptionService.open({
    dir,
    capture,
    ...(openCapturePermissionSettings && { openSystemSettings: openCapturePermissionSettings }),
    models,
    worker,
    threads,
    async hardware() {
      if (serviceEngine) return () => SERVICE_HARDWARE;
      // This computer's strength is of no use to a user who sits at another.
      if (!localExecution) throw new Error('local-unavailable');
      const probe = await probeHardware();
      return rtf => assessHardware(probe, rtf);
    },
    hasLiveDrafts: localExecution,
    serverOffer: () => router.offer(),
    isSignedIn: () => auth.current().kind === 'signed-in',
    recording: recordingWith({ platform, settings }, capture, {
      startDraft: (callId, modelsFolder, onSegment) =>
        startLive(callId, {
          fork: forkWorker,
          workerPath: WORKER,
          models: modelsFolder,
          onSegment,
          log,
        }),
    }),
    queue: parts =>
      new TranscriptionQueue({
        ...parts,
        models,
        speech: serviceEngine ? serviceSpeech(serviceEngine, parts.store) : worker,
        threads,
        serverOffer: () => router.offer(),
        serverTranscribe: (file, offer, signal) => router.transcribe(file, offer, signal),
        title: (segments, language) => router.title(segments, language),
        keepAwake,
      }),
    summaries: parts =>
      new SummaryRunner({
        ...parts,
        defaultModel: () => router.summaryModel(settings.doc.defaultTask?.modelId),
        ask: question => router.summarize(question),
        label: speakers => speakerLabel(speakers, settings.language()),
      }),
    serve: (folder, name) => previews.openRecording(folder, name),
    unserve: folder => previews.revokeRecording(folder),
    emit: event => send({ port: 'transcription', event }),
    log,
  });
  catalog.subscribe(() => service.catalogChanged());
  return service;
}

/** A core that only serves browsers has nothing of its own to transcribe with. */
function serviceEngineFor(
  { packaged, version }: Pick<Profile['platform'], 'packaged' | 'version'>,
  account: Account,
): RemoteEngine | null {
  const baseUrl = process.env.TARN_TRANSCRIPTION_URL?.trim();
  if (!baseUrl) return null;
  if (!serviceUrlAllowed(baseUrl, packaged)) {
    log('transcription: TARN_TRANSCRIPTION_URL is not https; ignored');
    return null;
  }
  return new RemoteEngine({
    baseUrl,
    key: () => account.key(),
    userAgent: `TarnVerdal/${version}`,
    client: tarnClient,
    log,
  });
}
