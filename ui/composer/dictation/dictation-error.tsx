import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { DictationError as Failure } from './speech-recognition.ts';
import './dictation-error.css';

interface DictationErrorProps {
  readonly error: Failure;
  readonly onClose: () => void;
}

export function DictationError({ error, onClose }: DictationErrorProps) {
  const t = useT();
  return (
    <div className="dictation-error" role="alert">
      <Icon name="alertCircle" size={14} />
      <span>{t(`composer.dictation.${error}`)}</span>
      <IconButton icon="x" size="xs" label={t('common.close')} onClick={onClose} />
    </div>
  );
}
