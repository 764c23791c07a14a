import { memo } from 'react';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useMayChangeChat } from '../../computers/peer-chat-context.ts';
import { classNames } from '../../kit/class-names.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { StepFold } from '../step-fold.tsx';
import { useCloudQuoteDialog } from '../use-cloud-quote-dialog.tsx';
import { AnswerEnd } from './answer-end.tsx';
import { MessageParts } from './message-parts.tsx';
import { UsageMeta } from './usage-meta.tsx';
import './assistant-message-view.css';

interface AnswerProps {
  readonly chatId: string;
  readonly message: AssistantMessage;
}

/** All that the agent did in answer to a message, and what it cost. */
export const AssistantMessageView = memo(function AssistantMessageView({
  chatId,
  message,
}: AnswerProps) {
  const t = useT();
  const isLast = useStore(state => state.messages[chatId]?.at(-1)?.id === message.id);
  const { id, parts, usage, summary, modelId } = message;
  const settled = !isBusy(message.status);
  const hasFoot = settled || (usage !== null && usage.inputTokens + usage.outputTokens > 0);
  if (!hasFoot && parts.length === 0 && !summary) return null;
  const body = <MessageParts chatId={chatId} message={message} />;
  return (
    <article id={`msg-${id}`} className="message assistant-message" aria-label={t('chat.agent')}>
      {/* Of a summary that came to nothing there is only the reason to show. */}
      {summary && (parts.length > 0 || !settled) ? (
        <StepFold
          stateKey={`summary:${id}`}
          mark={<Icon name="layers" size={14} />}
          title={t('chat.summary')}
        >
          {body}
        </StepFold>
      ) : (
        body
      )}
      <AnswerEnd chatId={chatId} message={message} />
      {hasFoot && (
        <div className={classNames('message-foot', settled && isLast && 'is-shown')}>
          {settled && <AnswerActions chatId={chatId} message={message} />}
          {usage && <UsageMeta usage={usage} modelId={modelId} />}
        </div>
      )}
    </article>
  );
});

function AnswerActions({ chatId, message }: AnswerProps) {
  const t = useT();
  const copying = useCloudQuoteDialog();
  const mayFork = useMayChangeChat();
  const reply = message.parts
    .flatMap(part => (part.type === 'text' ? [part.markdown] : []))
    .join('\n\n');
  return (
    <div className="assistant-message-actions">
      {reply.trim() !== '' && <CopyButton text={reply} label={t('chats.copyReply')} />}
      {mayFork && (
        <IconButton
          icon="gitBranch"
          size="xs"
          label={t('chats.forkFromHere')}
          onClick={() => void copying.run(chatId, 'fork', message.id)}
        />
      )}
      {copying.element}
    </div>
  );
}
