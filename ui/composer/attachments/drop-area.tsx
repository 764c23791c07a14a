/** A page on which files can be let go anywhere: they join the draft of its composer. */
import type { ComponentProps, DragEvent } from 'react';
import { draftKeyOf } from '../../../src/application/chats/draft-store.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { FileDropArea } from '../../files/file-drop-area.tsx';
import { TREE_FILE_MIME } from '../../files/tree-drag.ts';
import { useFocusComposer } from '../use-focus-composer.ts';

interface DropAreaProps extends ComponentProps<'div'> {
  /** Null for the new task. */
  readonly chatId: string | null;
}

export function DropArea({ chatId, ...rest }: DropAreaProps) {
  const t = useT();
  const { drafts, fileActions } = useApp();
  const focusComposer = useFocusComposer();
  const isClosed = usePeerChat()?.canWrite === false;

  async function attach(dropped: DataTransfer) {
    focusComposer();
    const path = dropped.getData(TREE_FILE_MIME);
    const attaching = path
      ? fileActions.attachPath(path)
      : fileActions.attachFiles([...dropped.files]);
    drafts.attach(draftKeyOf(chatId), await attaching);
  }

  return (
    <FileDropArea
      {...rest}
      takes={event => !isClosed && bringsFiles(event)}
      onFiles={attach}
      icon="paperclip"
      label={t('composer.dropHere')}
    />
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
