/** A page on which files can be let go anywhere: they join the draft of its composer. */
import { type ComponentProps, type DragEvent, useState } from 'react';
import { draftKeyOf } from '../../../src/application/chats/draft-store.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { TREE_FILE_MIME } from '../../files/tree-drag.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { useFocusComposer } from '../use-focus-composer.ts';
import './drop-area.css';

interface DropAreaProps extends ComponentProps<'div'> {
  /** Null for the new task. */
  readonly chatId: string | null;
}

export function DropArea({ chatId, className, children, ...rest }: DropAreaProps) {
  const t = useT();
  const { drafts, fileActions } = useApp();
  const focusComposer = useFocusComposer();
  const [dragging, setDragging] = useState(false);
  const isClosed = usePeerChat()?.canWrite === false;

  function accept(event: DragEvent) {
    if (isClosed || !bringsFiles(event)) return;
    event.preventDefault();
    if (event.dataTransfer.types.includes(TREE_FILE_MIME)) event.dataTransfer.dropEffect = 'copy';
    setDragging(true);
  }

  function onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
    const staysInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
    if (!staysInside) setDragging(false);
  }

  async function onDrop(event: DragEvent) {
    setDragging(false);
    if (isClosed || !bringsFiles(event)) return;
    event.preventDefault();
    focusComposer();
    const path = event.dataTransfer.getData(TREE_FILE_MIME);
    const attaching = path
      ? fileActions.attachPath(path)
      : fileActions.attachFiles([...event.dataTransfer.files]);
    drafts.attach(draftKeyOf(chatId), await attaching);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the composer has a button for the same
    <div
      {...rest}
      className={classNames('drop-area', className)}
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={onDragLeave}
      onDrop={onDrop}
    >
      {children}
      {dragging && (
        // The pointer is heard only after a drag: one that ended unannounced leaves no cover behind.
        <div className="drop-area-cover" onPointerMove={() => setDragging(false)}>
          <Icon name="paperclip" />
          {t('composer.dropHere')}
        </div>
      )}
    </div>
  );
}

/**
 * From the system, or from the tree beside the task. Dragged text is left to the fields, and a dialog
 * that the page has opened is no part of it.
 */
function bringsFiles({ dataTransfer, currentTarget, target }: DragEvent): boolean {
  const hasFiles = ['Files', TREE_FILE_MIME].some(type => dataTransfer.types.includes(type));
  return hasFiles && target instanceof Node && currentTarget.contains(target);
}
