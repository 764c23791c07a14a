/** A transcribed call as a file of its own. */
import type { CallExportFormat } from '../../../../domain/calls/call-exports.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { safeFileName } from '../../../../domain/files/file-names.ts';
import { docxParts } from './docx.ts';
import { exportMarkdown } from './export-markdown.ts';
import type { ExportLanguage } from './export-texts.ts';
import { type ExportedCall, exportedCall } from './exported-call.ts';
import { exportSrt, exportVtt } from './subtitles.ts';
import { zipArchive } from './zip-archive.ts';

export interface ExportedFile {
  readonly name: string;
  readonly data: string | Uint8Array;
}

/** `timeZone` is that of the window, in whose time the call's date is told. */
export async function exportCall(
  call: CallRecord,
  format: CallExportFormat,
  timeZone: string | null,
  language: ExportLanguage,
): Promise<ExportedFile> {
  if (call.status === 'recording') refuse('call-recording');
  if (call.status !== 'ready') refuse('call-busy');
  const isSubtitles = format === 'srt' || format === 'vtt';
  if (isSubtitles && call.segments.length === 0) refuse('export-empty');

  const exported = exportedCall(call, language);
  const room = { affixBytes: format.length + 1 };
  const name = safeFileName(call.title ?? '', exported.text.fileName, room);
  return { name: `${name}.${format}`, data: await contentOf(exported, format, timeZone) };
}

function contentOf(
  exported: ExportedCall,
  format: CallExportFormat,
  timeZone: string | null,
): string | Promise<Uint8Array> {
  switch (format) {
    case 'md':
      return exportMarkdown(exported, timeZone);
    case 'docx':
      return zipArchive(docxParts(exported, timeZone));
    case 'srt':
      return exportSrt(exported);
    case 'vtt':
      return exportVtt(exported);
  }
}

function refuse(reason: TranscriptionError): never {
  throw new Error(reason);
}
