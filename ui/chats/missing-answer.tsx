import type { ChatRecord, MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { useFocusComposer } from '../composer/use-focus-composer.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { useDelayedFlag } from '../kit/loading-box.tsx';
import { StoppedNote } from './feed/answer-end.tsx';

/** The status of a chat and its messages are told one after the other. */
const SETTLE_MS = 700;

interface MissingAnswerProps {
  readonly chat: ChatRecord;
  readonly last: MessageRecord | undefined;
}

/** A failure that has no answer to stand in. Its toast is soon gone, and the user may have been away. */
export function MissingAnswer({ chat, last }: MissingAnswerProps) {
  const t = useT();
  const { chats } = useApp();
  const focusComposer = useFocusComposer();
  const unanswered = last?.role === 'user' && !last.compaction && !isBusy(chat.status);
  const wentWell = !last || (last.role === 'assistant' && last.status !== 'error');
  const refused = chat.status === 'error' && wentWell;
  if (!useDelayedFlag(unanswered || refused, SETTLE_MS)) return null;
  // That is no failure, and the message may yet come back to the composer.
  if (chat.status === 'stopped') return <StoppedNote />;
  const sendAgain = (messageId: string) => {
    focusComposer();
    void chats.resend(chat.id, messageId);
  };
  // A message that was refused is back in the composer, and is sent again from there.
  const resend = unanswered && (
    <Button size="sm" icon="refresh" onClick={() => sendAgain(last.id)}>
      {t('chat.resend')}
    </Button>
  );
  return (
    <Callout tone="warn" actions={resend}>
      {t(unanswered ? 'chat.unanswered' : 'chat.notDelivered')}
    </Callout>
  );
}
