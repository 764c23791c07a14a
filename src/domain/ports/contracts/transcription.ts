export interface TranscriptionContract {
  startRecording(source: unknown, kind?: unknown): unknown;
  summarize(callId: string, choice?: unknown): unknown;
}
