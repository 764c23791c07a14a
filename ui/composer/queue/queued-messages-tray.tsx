/** The messages that wait for the agent of a chat, over its composer. Mount it anew for each chat. */
import { useState } from 'react';
import { chatById } from '../../../src/application/chats/stored-chats.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { TextKey, Translator } from '../../../src/application/texts/translator.ts';
import { EMPTY_QUEUE, type MessageQueue } from '../../../src/domain/chats/message-queue.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { useFocusComposer } from '../use-focus-composer.ts';
import { useLeavingMessage } from '../use-leaving-message.ts';
import { QueuedMessageList } from './queued-message-list.tsx';
import { LeavingMessageRow } from './queued-message-row.tsx';
import { useQueueEditing } from './use-queue-editing.ts';
import { type RemovalPhase, useQueueRemoval } from './use-queue-removal.ts';
import './queued-messages-tray.css';

const REMOVAL_TEXTS: Record<RemovalPhase, { readonly line: TextKey; readonly link?: TextKey }> = {
  pending: { line: 'queue.removing', link: 'queue.undo' },
  'undo-pending': { line: 'queue.undoPending' },
  confirmed: { line: 'queue.removed', link: 'queue.undo' },
  restoring: { line: 'queue.restoring' },
  retry: { line: 'queue.restoreFailed', link: 'queue.undoRetry' },
};

export function QueuedMessagesTray({ chatId }: { readonly chatId: string }) {
  const t = useT();
  const { chatQueue } = useApp();
  const queue = useStore(({ queues }) => queues[chatId] ?? EMPTY_QUEUE);
  const [collapsed, setCollapsed] = useState(false);
  const [confirmClear, setConfirmClear] = useState(false);
  const editing = useQueueEditing(chatId, queue.items);
  const removal = useQueueRemoval(chatId);
  const leaving = useLeavingMessage(chatId);
  const focusComposer = useFocusComposer();
  const count = queue.items.length;
  const shownCount = leaving ? count + 1 : count;
  const paused = pauseText(t, queue);
  const removalTexts = removal.phase && REMOVAL_TEXTS[removal.phase];
  // The queue has run empty under the question: it must not come back with the next message.
  if (confirmClear && count === 0) setConfirmClear(false);
  if (shownCount === 0 && !paused && !removalTexts) return null;

  /** For a button that its own press takes away. */
  function act(action: () => unknown) {
    action();
    focusComposer();
  }

  return (
    <section className="queue-tray" aria-label={t('queue.label')}>
      {shownCount > 0 && (
        <div className="queue-tray-line">
          <Icon name="list" />
          <span className="queue-tray-title">
            {t('queue.title')} <span className="queue-tray-count">{shownCount}</span>
            <ChatPlace chatId={chatId} />
          </span>
          {!collapsed && (
            <Button variant="ghost" size="sm" onClick={() => setConfirmClear(true)}>
              {t('queue.clear')}
            </Button>
          )}
          <IconButton
            icon={collapsed ? 'chevronUp' : 'chevronDown'}
            size="xs"
            label={t(collapsed ? 'queue.expand' : 'queue.collapse')}
            aria-expanded={!collapsed}
            onClick={() => setCollapsed(!collapsed)}
          />
        </div>
      )}
      {paused && (!collapsed || count === 0) && (
        <div className="queue-tray-line is-paused" role="status">
          <Icon name="alertCircle" />
          <span className="queue-tray-text">{paused}</span>
          <Button size="sm" icon="play" onClick={() => act(() => chatQueue.resumeQueue(chatId))}>
            {t('queue.resume')}
          </Button>
        </div>
      )}
      {leaving && !collapsed && <LeavingMessageRow item={leaving} />}
      {count > 0 && (
        <QueuedMessageList
          chatId={chatId}
          queue={queue}
          editing={editing}
          hidden={collapsed}
          onRemove={removal.remove}
        />
      )}
      {removalTexts && (
        <div className="queue-tray-line" role="status">
          <span className="queue-tray-text">{t(removalTexts.line)}</span>
          {removalTexts.link && (
            <Button variant="text" size="sm" onClick={() => act(removal.undo)}>
              {t(removalTexts.link)}
            </Button>
          )}
        </div>
      )}
      <ConfirmDialog
        open={confirmClear}
        title={t('queue.clearConfirmTitle', { count })}
        confirmLabel={t('queue.clear')}
        confirmIcon="trash"
        onCancel={() => setConfirmClear(false)}
        onConfirm={() => {
          setConfirmClear(false);
          act(() => chatQueue.clearQueue(chatId));
        }}
      >
        {t('queue.clearConfirmBody')}
      </ConfirmDialog>
    </section>
  );
}

function ChatPlace({ chatId }: { readonly chatId: string }) {
  const target = useStore(state => chatById(state, chatId)?.settings.executionTarget);
  const connections = useStore(state => state.remoteConnections);
  return <PlaceBadge target={target} connections={connections} compact />;
}

function pauseText(t: Translator, { paused, error }: MessageQueue): string | null {
  if (paused !== 'error' || !error) return paused && t(`queue.paused.${paused}`);
  return t('queue.paused.errorText', { error: errorMessageText(t, error) });
}
