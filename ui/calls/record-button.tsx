import { localTranscriptionUnavailable } from '../../src/application/calls/local-transcription.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { CallsSectionMenu } from './import/calls-section-menu.tsx';
import { useErrorToast } from './use-error-toast.ts';

export function RecordButton({ onImport }: { readonly onImport: () => void }) {
  const t = useT();
  const { transcription } = useApp();
  const start = useAction({ exclusive: true, onError: useErrorToast() });
  const cannotStart = useStore(
    ({ transcription: known }) => known?.recording !== null || localTranscriptionUnavailable(known),
  );
  return (
    <>
      <Button
        variant="primary"
        icon="mic"
        title={t('transcription.recordHint')}
        busy={start.busy}
        disabled={cannotStart}
        onClick={() => void start.run(() => transcription.startRecording())}
      >
        {t('transcription.record')}
      </Button>
      <CallsSectionMenu onImport={onImport} />
    </>
  );
}
