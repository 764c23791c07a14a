/** The queue in its order, which the user can change by dragging or by keys. */
import { type DragEvent, useRef, useState } from 'react';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import type { MessageQueue } from '../../../src/domain/chats/message-queue.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { classNames } from '../../kit/class-names.ts';
import { useFocusComposer, useFocusComposerAfterwards } from '../use-focus-composer.ts';
import { QueuedMessageEditor } from './queued-message-editor.tsx';
import { QueuedMessageRow } from './queued-message-row.tsx';
import type { QueueEditing } from './use-queue-editing.ts';

interface QueuedMessageListProps {
  readonly chatId: string;
  readonly queue: MessageQueue;
  readonly editing: QueueEditing;
  readonly hidden: boolean;
  readonly onRemove: (id: string) => void;
}

export function QueuedMessageList(props: QueuedMessageListProps) {
  const { chatId, queue, editing, hidden, onRemove } = props;
  const { chatQueue } = useApp();
  const running = useStore(({ chats }) =>
    chats.some(({ id, status }) => id === chatId && isBusy(status)),
  );
  const list = useRef<HTMLOListElement>(null);
  const [drag, setDrag] = useState<{ readonly id: string; readonly over?: number } | null>(null);
  const focusComposer = useFocusComposer();
  useFocusComposerAfterwards();

  /** Once the rows stand anew; the last one takes the place of one that has gone. */
  function focusRow(index: number) {
    requestAnimationFrame(() => {
      const row = list.current?.children[index] ?? list.current?.lastElementChild;
      if (row instanceof HTMLElement) row.focus();
    });
  }

  function move(id: string, index: number) {
    if (index < 0 || index >= queue.items.length) return;
    void chatQueue.moveQueued(chatId, id, index);
    focusRow(index);
  }

  const dragHandlers = (id: string, index: number) => ({
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'move';
      dataTransfer.setData('text/plain', id);
      setDrag({ id });
    },
    onDragOver(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      if (drag.over !== index) setDrag({ id: drag.id, over: index });
    },
    onDrop(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      if (drag.id !== id) move(drag.id, index);
      setDrag(null);
    },
    onDragEnd: () => setDrag(null),
  });

  return (
    <ol ref={list} className="queue-tray-list" hidden={hidden}>
      {queue.items.map((item, index) =>
        item.id === editing.id ? (
          <QueuedMessageEditor
            key={item.id}
            item={item}
            number={index + 1}
            busy={editing.busy}
            onFinish={async text => {
              if (await editing.finish(text)) focusRow(index);
            }}
          />
        ) : (
          <QueuedMessageRow
            key={item.id}
            item={item}
            number={index + 1}
            running={running}
            editable={editing.id === null && !editing.busy}
            className={classNames(
              index === 0 && queue.paused === null && 'is-next',
              drag?.id === item.id ? 'is-dragged' : drag?.over === index && 'is-over',
            )}
            draggable={editing.id === null}
            {...dragHandlers(item.id, index)}
            onSendNow={() => {
              void chatQueue.sendQueuedNow(chatId, item.id);
              focusComposer();
            }}
            onEdit={() => editing.start(item.id)}
            onMove={places => move(item.id, index + places)}
            onRemove={() => {
              onRemove(item.id);
              focusRow(index);
            }}
          />
        ),
      )}
    </ol>
  );
}
