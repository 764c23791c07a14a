import { memo } from 'react';
import { isSentMessageId } from '../../../src/application/chats/sending/sent-messages.ts';
import { chatStatus } from '../../../src/application/chats/stored-chats.ts';
import type { MessageAttachment, UserMessage } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { AttachmentCard } from '../../composer/attachments/attachment-card.tsx';
import { useFocusComposer } from '../../composer/use-focus-composer.ts';
import { useMayChangeChat, usePeerChat } from '../../computers/peer-chat-context.ts';
import { useFilePreview } from '../../files/use-file-preview.ts';
import { classNames } from '../../kit/class-names.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { SelectableText } from '../../markdown/selectable-text.tsx';
import { FeedDivider } from './feed-divider.tsx';
import './user-message-view.css';

interface UserMessageViewProps {
  readonly chatId: string;
  readonly message: UserMessage;
}

/** What the user asked for. */
export const UserMessageView = memo(function UserMessageView({
  chatId,
  message,
}: UserMessageViewProps) {
  const t = useT();
  const { chats } = useApp();
  const focusComposer = useFocusComposer();
  const live = useStore(state => isBusy(chatStatus(state, chatId)));
  const mayChange = useMayChangeChat() && !live;
  const peer = usePeerChat();
  const { id, text, attachments, compaction } = message;
  const isUndoing = useStore(state => state.ui.undoing === id);
  if (compaction) return <CompactionDivider chatId={chatId} message={message} />;
  if (text === '' && attachments.length === 0) return null;
  return (
    <article id={`msg-${id}`} className="message user-message" aria-label={t('chat.you')}>
      {text !== '' && (
        <p className="user-message-bubble">
          <SelectableText text={text} />
        </p>
      )}
      {attachments.length > 0 && <Attachments attachments={attachments} />}
      <div className={classNames('message-foot', isUndoing && 'is-shown')}>
        {isUndoing && (
          <span className="user-message-undoing" role="status">
            <Spinner />
            {t('undo.running')}
          </span>
        )}
        {text !== '' && <CopyButton text={text} label={t('chat.copyMessage')} />}
        {/* What was attached over there can't be sent from here. */}
        {mayChange && (!peer || attachments.length === 0) && (
          <IconButton
            icon="refresh"
            size="xs"
            label={t('chat.resend')}
            onClick={() => {
              focusComposer();
              void (peer ? chats.sendTo(chatId, text) : chats.resend(chatId, id));
            }}
          />
        )}
        {mayChange && !isSentMessageId(id) && (
          <IconButton
            icon="undo"
            size="xs"
            label={t('chat.undo')}
            onClick={() => void chats.askUndo(chatId, id)}
          />
        )}
      </div>
    </article>
  );
});

/** The mark is set before the summary is written: only the answer to it tells how that went. */
function CompactionDivider({ chatId, message: { id, compaction } }: UserMessageViewProps) {
  const t = useT();
  const failed = useStore(state => {
    const messages = state.messages[chatId] ?? [];
    const answer = messages[messages.findLastIndex(message => message.id === id) + 1];
    return answer?.role === 'assistant' && ['error', 'stopped'].includes(answer.status);
  });
  const done = compaction === 'auto' ? 'chat.compactedAuto' : 'chat.compacted';
  return <FeedDivider id={`msg-${id}`} title={t(failed ? 'chat.notCompacted' : done)} />;
}

function Attachments({ attachments }: { readonly attachments: readonly MessageAttachment[] }) {
  const files = useFilePreview();
  const peer = usePeerChat();
  return (
    <div className="user-message-attachments">
      {attachments.map(attachment => {
        const { id, path } = attachment;
        const open = path && !peer ? () => void files.open(path) : undefined;
        return <AttachmentCard key={id} attachment={attachment} onOpen={open} />;
      })}
    </div>
  );
}
