import { chaptersOf, userTurns } from '../../src/application/chats/chat-feed.ts';
import { uiLocale } from '../../src/application/texts/language-forms.ts';
import type { MessageRecord, UserMessage } from '../../src/domain/chats/chat-records.ts';
import { useT } from '../app/use-t.ts';
import { moveAmongRows } from '../tasks/move-among-rows.ts';
import './request-history.css';

interface RequestHistoryProps {
  readonly messages: readonly MessageRecord[];
  readonly onPick: (messageId: string) => void;
}

/** Where in a long chat the user asked for what, and the chapters of the answers. */
export function RequestHistory({ messages, onPick }: RequestHistoryProps) {
  const t = useT();
  const chapters = chaptersOf(messages).map(({ id, messageId, title, summary }) => ({
    key: `${messageId}/${id}`,
    messageId,
    text: title,
    hint: summary ?? undefined,
  }));
  const requests = userTurns(messages).map(request => ({
    key: request.id,
    messageId: request.id,
    text: requestText(request),
    time: new Date(request.createdAt).toLocaleTimeString(uiLocale(t.language), {
      hour: '2-digit',
      minute: '2-digit',
    }),
  }));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows of the buttons in it
    <div className="request-history" onKeyDown={event => moveAmongRows(event, 'button')}>
      {chapters.length > 0 && (
        <PlaceList title={t('chat.chapters')} places={chapters} onPick={onPick} />
      )}
      <PlaceList title={t('timeline.title')} places={requests} onPick={onPick} />
    </div>
  );
}

interface Place {
  readonly key: string;
  readonly messageId: string;
  readonly text: string;
  readonly hint?: string | undefined;
  readonly time?: string;
}

interface PlaceListProps {
  readonly title: string;
  readonly places: readonly Place[];
  readonly onPick: (messageId: string) => void;
}

function PlaceList({ title, places, onPick }: PlaceListProps) {
  return (
    <>
      <strong className="request-history-title">{title}</strong>
      <ol aria-label={title}>
        {places.map(({ key, messageId, text, hint, time }, index) => (
          <li key={key}>
            <button type="button" title={hint ?? text} onClick={() => onPick(messageId)}>
              <span className="request-history-note">{index + 1}</span>
              <span className="request-history-text">{text}</span>
              {time && <span className="request-history-note">{time}</span>}
            </button>
          </li>
        ))}
      </ol>
    </>
  );
}

function requestText({ text, attachments }: UserMessage): string {
  return text.trim() || attachments.map(({ name }) => name).join(', ');
}
