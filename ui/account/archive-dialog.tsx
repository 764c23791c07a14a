/** The chats that were taken off the lists, and the ways back. */
import { type MouseEvent, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { chatArchiveState, runsOnServer } from '../../src/application/chats/chat-list.ts';
import { formatShortTime } from '../../src/application/texts/formats.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { PaneEmpty } from '../kit/empty-state.tsx';
import { FadeText } from '../kit/fade-text.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { focusablesOf } from '../kit/overlays/focusables.ts';
import { SegmentedControl } from '../kit/segmented-control.tsx';
import { WindowedList } from '../kit/windowed-list.tsx';
import './archive-dialog.css';

const SHELVES = ['archived', 'deleted'] as const;
const ROW_HEIGHT = 40;

type Shelf = (typeof SHELVES)[number];

interface Purge {
  readonly chat: ChatRecord;
  /** What asked for it. */
  readonly button: HTMLElement;
}

export function ArchiveDialog({ onClose }: { readonly onClose: () => void }) {
  const t = useT();
  const { chats } = useApp();
  const all = useStore(state => state.chats);
  const shelves = useMemo(
    () => ({ archived: shelved(all, 'archived'), deleted: shelved(all, 'deleted') }),
    [all],
  );
  // Whoever comes here has most likely just missed a chat.
  const [shelf, setShelf] = useState<Shelf>(
    shelvedAt(shelves.deleted[0]) > shelvedAt(shelves.archived[0]) ? 'deleted' : 'archived',
  );
  const [purged, askPurge] = useState<Purge | null>(null);
  const options = SHELVES.map(value => ({
    value,
    label: `${t(`settings.archive.${value}`)} (${shelves[value].length})`,
  }));

  return (
    <>
      <Dialog open title={t('settings.archive')} className="archive-dialog" onClose={onClose}>
        <SegmentedControl
          label={t('settings.archive')}
          options={options}
          value={shelf}
          onChange={setShelf}
        />
        <p className="archive-hint">{t(`settings.archive.${shelf}Hint`)}</p>
        <div key={shelf} className="archive-list">
          {shelves[shelf].length === 0 && (
            <PaneEmpty
              icon={shelf === 'archived' ? 'box' : 'trash'}
              hint={t(`settings.archive.${shelf}Empty`)}
            />
          )}
          <WindowedList
            items={shelves[shelf]}
            itemKey={idOf}
            estimate={ROW_HEIGHT}
            renderItem={chat => <ShelvedChat chat={chat} onPurge={askPurge} />}
          />
        </div>
      </Dialog>
      {purged && (
        <ConfirmDialog
          open
          title={t('settings.archive.purgeOneTitle')}
          confirmLabel={t('settings.archive.purge')}
          confirmIcon="trash"
          onCancel={() => askPurge(null)}
          onConfirm={() => {
            // The list takes no focus while the question covers it.
            flushSync(() => askPurge(null));
            passFocusOn(purged.button);
            void chats.purgeChat(purged.chat.id);
          }}
        >
          {t('settings.archive.purgeOneText', { name: chatTitleText(t, purged.chat) })}
        </ConfirmDialog>
      )}
    </>
  );
}

interface ShelvedChatProps {
  readonly chat: ChatRecord;
  readonly onPurge: (purge: Purge) => void;
}

function ShelvedChat({ chat, onPurge }: ShelvedChatProps) {
  const t = useT();
  const { chats } = useApp();
  const title = chatTitleText(t, chat);
  const isDeleted = chatArchiveState(chat) === 'deleted';
  const back = t(isDeleted ? 'settings.archive.restore' : 'settings.archive.unarchive');
  return (
    <div className="archive-row" onClickCapture={dropSecondClick}>
      <FadeText text={title} deferMeasurement>
        <span title={title}>{title}</span>
      </FadeText>
      <span className="archive-time">{formatShortTime(shelvedAt(chat), t.language)}</span>
      <Button
        size="sm"
        aria-label={`${back}: ${title}`}
        onClick={event => {
          passFocusOn(event.currentTarget);
          void (isDeleted ? chats.restoreChat(chat.id) : chats.archiveChat(chat.id, false));
        }}
      >
        {back}
      </Button>
      {/* A server deletes for good: that isn't done without asking. */}
      {(isDeleted || !runsOnServer(chat)) && (
        <IconButton
          icon="trash"
          size="xs"
          label={`${t(isDeleted ? 'settings.archive.purge' : 'common.delete')}: ${title}`}
          onClick={event => {
            if (isDeleted) return onPurge({ chat, button: event.currentTarget });
            passFocusOn(event.currentTarget);
            void chats.removeChat(chat.id);
          }}
        />
      )}
    </div>
  );
}

/** By then the next chat has moved under the pointer. */
function dropSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}

/** The button goes with its row: the keyboard goes on in the next one, else in what stands before. */
function passFocusOn(button: HTMLElement): void {
  const row = button.closest('.archive-row');
  const dialog = button.closest('[role="dialog"]');
  if (!row || !dialog) return;
  const stops = focusablesOf(dialog);
  const first = stops.findIndex(stop => row.contains(stop));
  const next = stops.slice(first).find(stop => !row.contains(stop));
  (next ?? stops.slice(0, first).findLast(stop => !stop.matches('.icon-btn')))?.focus();
}

/** The last that was put there comes first. */
function shelved(chats: readonly ChatRecord[], shelf: Shelf): readonly ChatRecord[] {
  return chats
    .filter(chat => chatArchiveState(chat) === shelf)
    .sort((a, b) => shelvedAt(b) - shelvedAt(a));
}

function shelvedAt(chat: ChatRecord | undefined): number {
  return chat?.deletedAt ?? chat?.archivedAt ?? 0;
}

function idOf({ id }: ChatRecord): string {
  return id;
}
