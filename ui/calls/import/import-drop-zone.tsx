/** A page on which recordings can be let go anywhere. */
import { type DragEvent, type ReactNode, useState } from 'react';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import './import-drop-zone.css';

export function ImportDropZone({ children }: { readonly children: ReactNode }) {
  const t = useT();
  const { calls } = useApp();
  const [dragging, setDragging] = useState(false);
  if (!calls.canImport) return children;

  const accept = (event: DragEvent) => {
    if (!dragHasFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setDragging(true);
  };
  const leave = ({ currentTarget, relatedTarget }: DragEvent) => {
    const staysInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
    if (!staysInside) setDragging(false);
  };
  const drop = (event: DragEvent) => {
    setDragging(false);
    if (!dragHasFiles(event)) return;
    event.preventDefault();
    const files = [...event.dataTransfer.files];
    if (files.length > 0) void calls.importFiles(files);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a button of the page does the same
    <div
      className="import-zone"
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={leave}
      onDrop={drop}
    >
      {children}
      {dragging && (
        // The pointer is heard only after a drag: one that ended unannounced leaves no cover behind.
        <div className="import-zone-cover" onPointerMove={() => setDragging(false)}>
          <Icon name="upload" />
          {t('transcription.import.drop')}
        </div>
      )}
    </div>
  );
}

function dragHasFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer.types.includes('Files');
}
