/** Calls: recorded, transcribed, corrected and kept. */
import { basename, extname, join } from 'node:path';
import type { CallExportFormat } from '../../../domain/calls/call-exports.ts';
import { safeFileName } from '../../../domain/files/file-names.ts';
import type { FileFilter } from '../../../shell/shell.ts';
import { writeExport } from '../../services/files/chosen-paths.ts';
import { copyInside } from '../../services/files/guarded-open.ts';
import { log } from '../../services/log/log.ts';
import { fileSaver } from '../gates/save-target.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

const FILTERS: Readonly<Record<CallExportFormat, FileFilter>> = {
  md: { name: 'Markdown', extensions: ['md'] },
  docx: { name: 'Word', extensions: ['docx'] },
  srt: { name: 'SubRip', extensions: ['srt'] },
  vtt: { name: 'WebVTT', extensions: ['vtt'] },
};

type CallServices = Pick<
  PortContext,
  'platform' | 'access' | 'transcription' | 'callImports' | 'callLibrary' | 'caller'
>;

export function transcriptionMethods({
  platform,
  transcription,
  callImports,
  callLibrary,
  caller,
  access,
}: CallServices): PortHandlers<'transcription'> {
  const service = transcription.load;
  const imports = callImports.load;
  const save = fileSaver(platform, access);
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
    async 'transcription.audioUrl'(callId) {
      const url = await (await service()).audioUrl(callId);
      // Players mix the sound, which browsers let them do with answers over HTTP alone.
      return platform.frameAddress?.(url) ?? url;
    },
    async 'transcription.saveAudio'(callId, title) {
      const { folder, name } = await (await service()).audioFile(callId);
      const extension = extname(name);
      const affixBytes = extension.length;
      const target = await save(safeFileName(title, 'call', { affixBytes }) + extension, place =>
        copyInside(join(folder, name), place, [folder]),
      );
      return target && basename(target);
    },

    'transcription.search': async (...asked) => (await callLibrary.load()).search(...asked),
    'transcription.exportCall': async (callId, format, timeZone = null) => {
      const library = await callLibrary.load();
      const { name, data } = await library.exportCall(callId, format, timeZone);
      const write = (place: string) => writeExport(place, data);
      const target = await save(name, write, 'documents', [FILTERS[format]]);
      if (target === null) return null;
      log(`transcription: exported a call as ${format}`);
      return basename(target);
    },

    'transcription.importStart': async file => (await imports()).start(file, caller()),
    'transcription.importAppend': async (...chunk) => (await imports()).append(...chunk, caller()),
    'transcription.importFinish': async id => (await imports()).finish(id, caller()),
    'transcription.importCancel': async id => (await imports()).cancel(id, caller()),
  };
}
