import type { MouseEvent } from 'react';
import { chatArchiveState, runsOnServer } from '../../../src/application/chats/chat-list.ts';
import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { FadeText } from '../../kit/fade-text.tsx';
import { Icon } from '../../kit/icon.tsx';
import {
  type ArchiveQuestion,
  purgeQuestion,
  removeFromServerQuestion,
} from './archive-question.ts';
import { goOnAt, stopsAfter } from './keyboard-path.ts';
import { shelvedAt } from './shelves.ts';

interface ShelvedChatProps {
  readonly chat: ChatRecord;
  readonly now: number;
  readonly onAsk: (question: ArchiveQuestion, asker: HTMLElement) => void;
}

export function ShelvedChat({ chat, now, onAsk }: ShelvedChatProps) {
  const t = useT();
  const { chats } = useApp();
  const title = chatTitleText(t, chat);
  const isDeleted = chatArchiveState(chat) === 'deleted';
  const back = t(isDeleted ? 'settings.archive.restore' : 'settings.archive.unarchive');
  const away = t(isDeleted ? 'settings.archive.purge' : 'common.delete');
  const question = isDeleted ? purgeQuestion : runsOnServer(chat) && removeFromServerQuestion;
  return (
    <div className="archive-row" onClickCapture={dropSecondClick}>
      <div className="archive-chat">
        <FadeText text={title} deferMeasurement>
          <span title={title}>{title}</span>
        </FadeText>
        <span className="setting-hint archive-facts">
          {chat.folder && (
            <>
              <Icon name="folder" size={12} /> {lastSegment(chat.folder)}
              {' · '}
            </>
          )}
          {relativeTimeText(t, shelvedAt(chat), now)}
        </span>
      </div>
      <Button
        size="sm"
        aria-label={`${back}: ${title}`}
        onClick={event => {
          goOnAt(stopsAfter(event.currentTarget));
          void (isDeleted ? chats.restoreChat(chat.id) : chats.archiveChat(chat.id, false));
        }}
      >
        {back}
      </Button>
      <Button
        size="sm"
        variant={isDeleted ? 'danger' : 'default'}
        aria-label={`${away}: ${title}`}
        onClick={event => {
          if (question) return onAsk(question(t, chat), event.currentTarget);
          goOnAt(stopsAfter(event.currentTarget));
          void chats.removeChat(chat.id);
        }}
      >
        {away}
      </Button>
    </div>
  );
}

/** By then the next chat has moved under the pointer. */
function dropSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}
