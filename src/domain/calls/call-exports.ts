/** The files that a transcribed call can become. */
export const CALL_EXPORT_FORMATS = ['md', 'docx', 'srt', 'vtt'] as const;
export type CallExportFormat = (typeof CALL_EXPORT_FORMATS)[number];
