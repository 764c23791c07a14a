/** Takes the files into a draft that are dropped on the composer or pasted into it. */
import { type ClipboardEvent, type DragEvent, useState } from 'react';
import type { AttachmentRef } from '../../src/shared/attachments.ts';
import { useApp } from '../app/app-context.tsx';

export function useComposerDrop(addAttachments: (added: readonly AttachmentRef[]) => void) {
  const { fileActions } = useApp();
  const [dragging, setDragging] = useState(false);

  const attach = async (files: FileList) =>
    addAttachments(await fileActions.attachFiles([...files]));

  return {
    dragging,
    onDragOver(event: DragEvent) {
      if (!carriesFiles(event)) return;
      event.preventDefault();
      setDragging(true);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      const staysInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
      if (!staysInside) setDragging(false);
    },
    onDrop(event: DragEvent) {
      setDragging(false);
      if (!carriesFiles(event)) return;
      event.preventDefault();
      void attach(event.dataTransfer.files);
    },
    onPaste(event: ClipboardEvent) {
      if (event.clipboardData.files.length === 0) return;
      event.preventDefault();
      void attach(event.clipboardData.files);
    },
  };
}

/** Dragged text is left to the message field, which takes it in by itself. */
function carriesFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer.types.includes('Files');
}
