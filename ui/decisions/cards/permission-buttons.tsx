import type { MouseEvent } from 'react';
import type { PermissionDecision } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';

interface PermissionButtonsProps {
  readonly busy: boolean;
  /** They look as if they were off, but can hold the focus. */
  readonly waiting: boolean;
  readonly onAnswer: (decision: PermissionDecision, press: MouseEvent) => void;
}

export function PermissionButtons({ busy, waiting, onAnswer }: PermissionButtonsProps) {
  const t = useT();
  const answering = (decision: PermissionDecision) => ({
    disabled: busy,
    'aria-disabled': waiting || undefined,
    onClick: (press: MouseEvent) => onAnswer(decision, press),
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
