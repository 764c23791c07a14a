import { useT } from '../app/use-t.ts';
import { useCopy } from './copy-text.ts';
import { IconButton, type IconButtonSize } from './icon-button.tsx';

interface CopyButtonProps {
  readonly text: string;
  readonly label?: string | undefined;
  readonly size?: IconButtonSize;
}

export function CopyButton({ text, label, size = 'xs' }: CopyButtonProps) {
  const t = useT();
  const { state, copy } = useCopy(text);
  const copied = state === 'copied';
  return (
    <IconButton
      icon={copied ? 'check' : 'copy'}
      label={copied ? t('common.copied') : (label ?? t('common.copy'))}
      size={size}
      onClick={() => void copy()}
    />
  );
}
