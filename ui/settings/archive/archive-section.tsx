/** The chats and calls that were taken off the lists, and the ways back. */
import { useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { WindowedList } from '../../kit/windowed-list.tsx';
import {
  type ArchiveQuestion,
  purgeDeletedQuestion,
  removeArchivedQuestion,
} from './archive-question.ts';
import { ArchivedCalls } from './archived-calls.tsx';
import { CallsRetention } from './calls-retention.tsx';
import { goOnAt, stopsAfter } from './keyboard-path.ts';
import { ShelfHeader } from './shelf-header.tsx';
import { ShelvedChat } from './shelved-chat.tsx';
import { chatsOnShelf, type Shelf } from './shelves.ts';
import './archive-section.css';

const TIMES_REFRESH_MS = 30_000;
const ROW_HEIGHT = 52;

/** `asker` is the button that the question came from. */
type AskArchive = (question: ArchiveQuestion, asker: HTMLElement) => void;

export function ArchiveSection() {
  const { chats } = useApp();
  const action = useAction({ exclusive: true });
  const [question, setQuestion] = useState<ArchiveQuestion | null>(null);
  const stops = useRef<readonly HTMLElement[]>([]);
  const ask: AskArchive = (question, asker) => {
    stops.current = stopsAfter(asker);
    setQuestion(question);
  };
  const confirm = async (asked: ArchiveQuestion) => {
    await action.run(() => asked.run(chats));
    // The list takes no focus while the question covers it.
    flushSync(() => setQuestion(null));
    goOnAt(stops.current);
  };
  return (
    <>
      <ChatShelf shelf="archived" questionForAll={removeArchivedQuestion} onAsk={ask} />
      <ChatShelf shelf="deleted" questionForAll={purgeDeletedQuestion} onAsk={ask} />
      <ArchivedCalls />
      <CallsRetention />
      {question && (
        <ConfirmDialog
          open
          title={question.title}
          confirmLabel={question.confirm}
          confirmIcon="trash"
          busy={action.busy}
          onCancel={() => setQuestion(null)}
          onConfirm={() => void confirm(question)}
        >
          <div className="archive-question">
            {question.paragraphs.map(text => (
              <p key={text}>{text}</p>
            ))}
          </div>
        </ConfirmDialog>
      )}
    </>
  );
}

interface ChatShelfProps {
  readonly shelf: Shelf;
  readonly questionForAll: typeof removeArchivedQuestion;
  readonly onAsk: AskArchive;
}

function ChatShelf({ shelf, questionForAll, onAsk }: ChatShelfProps) {
  const t = useT();
  const all = useStore(state => state.chats);
  const chats = useMemo(() => chatsOnShelf(all, shelf), [all, shelf]);
  const now = useNow(TIMES_REFRESH_MS);
  const title = t(`settings.archive.${shelf}`);
  return (
    <section className="archive-shelf" aria-label={title}>
      <ShelfHeader
        title={title}
        hint={t(`settings.archive.${shelf}Hint`)}
        count={chats.length}
        searchTarget={`${shelf}-chats`}
      >
        <Button
          size="sm"
          icon="trash"
          disabled={chats.length === 0}
          onClick={event => onAsk(questionForAll(t, chats), event.currentTarget)}
        >
          {t(shelf === 'archived' ? 'settings.archive.removeAll' : 'settings.archive.purgeAll')}
        </Button>
      </ShelfHeader>
      {chats.length === 0 ? (
        <p className="archive-empty">{t(`settings.archive.${shelf}Empty`)}</p>
      ) : (
        <div className="archive-list">
          <WindowedList
            items={chats}
            itemKey={idOf}
            estimate={ROW_HEIGHT}
            renderItem={chat => <ShelvedChat chat={chat} now={now} onAsk={onAsk} />}
          />
        </div>
      )}
    </section>
  );
}

function idOf({ id }: ChatRecord): string {
  return id;
}
