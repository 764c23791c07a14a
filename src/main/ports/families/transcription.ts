/** Calls: recorded, transcribed, corrected and kept. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function transcriptionMethods({
  transcription,
  callImports,
  caller,
}: Pick<PortContext, 'transcription' | 'callImports' | 'caller'>): PortHandlers<'transcription'> {
  const service = transcription.load;
  const imports = callImports.load;
  return {
    'transcription.state': async () => (await service()).state(),
    'transcription.setEngine': async engine => (await service()).setEngine(engine),
    'transcription.completeSetup': async () => (await service()).completeSetup(),
    'transcription.installModels': async () => (await service()).installModels(),
    'transcription.pauseModels': async () => (await service()).pauseModels(),
    'transcription.measureHardware': async () => (await service()).measureHardware(),
    'transcription.requestPermission': async permission =>
      (await service()).requestPermission(permission),
    'transcription.startRecording': async (source, kind = 'auto') =>
      (await service()).startRecording(source, kind, caller()),
    'transcription.includeSystemAudio': async () => (await service()).includeSystemAudio(),
    'transcription.setRetention': async days => (await service()).setRetention(days),
    'transcription.appendAudio': async (...audio) =>
      (await service()).appendAudio(...audio, caller()),
    'transcription.stopRecording': async discard => (await service()).stopRecording(discard),

    'transcription.call': async callId => (await service()).call(callId),
    'transcription.rename': async (...title) => (await service()).rename(...title),
    'transcription.updateSegment': async (...text) => (await service()).updateSegment(...text),
    'transcription.renameSpeaker': async (...name) => (await service()).renameSpeaker(...name),
    'transcription.remove': async callId => (await service()).remove(callId),
    'transcription.archive': async (...call) => (await service()).archive(...call),
    'transcription.retry': async callId => (await service()).retry(callId),
    'transcription.summarize': async (callId, choice) =>
      (await service()).summarize(callId, choice ?? null),
    'transcription.audioUrl': async callId => (await service()).audioUrl(callId),

    'transcription.importStart': async file => (await imports()).start(file, caller()),
    'transcription.importAppend': async (...chunk) => (await imports()).append(...chunk, caller()),
    'transcription.importFinish': async id => (await imports()).finish(id, caller()),
    'transcription.importCancel': async id => (await imports()).cancel(id, caller()),
  };
}
