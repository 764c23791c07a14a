import type { MouseEvent } from 'react';
import type { PermissionDecision } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { moveAmongRows } from '../../tasks/move-among-rows.ts';
import { AnswerOption } from './question-field.tsx';

interface PermissionButtonsProps {
  /** Options stand one under the other, as those of a question do. */
  readonly layout?: 'buttons' | 'options';
  readonly allowChat: boolean;
  readonly busy: boolean;
  /** They look as if they were off, but can hold the focus. */
  readonly waiting: boolean;
  readonly onAnswer: (decision: PermissionDecision, press: MouseEvent) => void;
}

const ANSWERS = [
  { decision: 'once', key: 'chat.permission.allowOnce', icon: 'check', variant: 'primary' },
  { decision: 'chat', key: 'chat.permission.allowChat', icon: 'circleCheck', variant: 'default' },
  { decision: 'reject', key: 'chat.permission.reject', icon: 'x', variant: 'ghost' },
] as const;

export function PermissionButtons(props: PermissionButtonsProps) {
  const { layout = 'buttons', allowChat, busy, waiting, onAnswer } = props;
  const t = useT();
  const answers = ANSWERS.filter(({ decision }) => allowChat || decision !== 'chat');
  const answering = (decision: PermissionDecision) => ({
    disabled: busy,
    title: decision === 'chat' ? t('chat.permission.allowChatHint') : undefined,
    'data-primary': decision === 'once' || undefined,
    onClick: (press: MouseEvent) => onAnswer(decision, press),
  });
  if (layout === 'options') {
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the arrows of its buttons
      <div className="question-options" onKeyDown={event => moveAmongRows(event, 'button')}>
        {answers.map(({ decision, key }) => (
          <AnswerOption
            key={decision}
            {...answering(decision)}
            option={{ label: t(key) }}
            waiting={waiting}
          />
        ))}
      </div>
    );
  }
  return (
    <div className="permission-buttons">
      {answers.map(({ decision, key, icon, variant }) => (
        <Button
          key={decision}
          {...answering(decision)}
          aria-disabled={waiting || undefined}
          variant={variant}
          icon={icon}
        >
          {t(key)}
        </Button>
      ))}
    </div>
  );
}
