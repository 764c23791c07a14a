/** What is done with a call as a whole: only once all that was typed is saved. */
import { useState } from 'react';
import { discussionDocument } from '../../../src/application/calls/call-discussion.ts';
import { callFileName, callTitle } from '../../../src/application/calls/call-texts.ts';
import { reportTranscriptionError } from '../../../src/application/calls/report-transcription-error.ts';
import type { DigestChoice } from '../../../src/domain/calls/call-digest.ts';
import type { CallExportFormat } from '../../../src/domain/calls/call-exports.ts';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { useErrorToast } from '../use-error-toast.ts';
import type { Saves } from './use-save-scheduler.ts';

export interface CallAction {
  readonly busy: boolean;
  /** A task about the call is being prepared. */
  readonly discussing: boolean;
  summarize(choice?: DigestChoice): void;
  exportAs(format: CallExportFormat): void;
  discuss(): void;
  /** Copies the sound where the user says. */
  download(): void;
}

export function useCallAction(id: string, { scheduler }: Saves): CallAction {
  const t = useT();
  const { calls, ports, store, toasts, transcription } = useApp();
  const action = useAction({ exclusive: true, onError: useErrorToast() });
  const [discusses, setDiscusses] = useState(false);

  const afterSaves = async (work: (call: CallRecord) => Promise<unknown>) => {
    if (!(await scheduler.retry())) return;
    const { view, transcriptionCallId } = store.get().ui;
    const call = transcription.latestCall(id);
    if (view === 'transcription' && transcriptionCallId === id && call) await work(call);
  };
  const run = (work: (call: CallRecord) => Promise<unknown>, isDiscussion = false) => {
    if (action.busy) return;
    setDiscusses(isDiscussion);
    void action.run(() => afterSaves(work));
  };
  return {
    busy: action.busy,
    discussing: action.busy && discusses,
    summarize: choice => run(() => transcription.summarize(id, choice)),
    exportAs: format => run(() => calls.exportCall(id, format)),
    discuss: () =>
      run(call => {
        const prompt = t('transcription.discussPrompt', { title: callTitle(t, call) });
        return transcription.discuss(discussionDocument(t, call), prompt);
      }, true),
    async download() {
      const call = transcription.latestCall(id);
      if (!call) return;
      try {
        const name = await ports.transcription.saveAudio(id, callFileName(t, call));
        if (name !== null) toasts.toastKey('transcription.export.saved', 'info', { name });
      } catch (error) {
        reportTranscriptionError(toasts, error);
      }
    },
  };
}
