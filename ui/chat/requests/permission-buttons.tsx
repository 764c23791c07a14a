import type { PermissionDecision } from '../../../src/domain/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';

interface PermissionButtonsProps {
  readonly busy: boolean;
  readonly onAnswer: (decision: PermissionDecision) => void;
}

export function PermissionButtons({ busy, onAnswer }: PermissionButtonsProps) {
  const t = useT();
  const answering = (decision: PermissionDecision) => ({
    disabled: busy,
    onClick: () => onAnswer(decision),
  });
  return (
    <div className="permission-buttons">
      <Button {...answering('once')} variant="primary" icon="check" data-primary>
        {t('chat.permission.allowOnce')}
      </Button>
      <Button {...answering('chat')} icon="circleCheck" title={t('chat.permission.allowChatHint')}>
        {t('chat.permission.allowChat')}
      </Button>
      <Button {...answering('reject')} variant="ghost" icon="x">
        {t('chat.permission.reject')}
      </Button>
    </div>
  );
}
