import { importHintParams } from '../../../src/application/calls/call-texts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';

export function ImportButton({ onImport }: { readonly onImport: () => void }) {
  const t = useT();
  if (!useApp().calls.canImport) return null;
  return (
    <Button
      icon="upload"
      title={t('transcription.import.hint', importHintParams())}
      onClick={onImport}
    >
      {t('transcription.import.action')}
    </Button>
  );
}
