/** A page on which recordings can be let go anywhere. */
import type { ReactNode } from 'react';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { FileDropArea } from '../../files/file-drop-area.tsx';
import './import-drop-zone.css';

export function ImportDropZone({ children }: { readonly children: ReactNode }) {
  const t = useT();
  const { calls } = useApp();
  if (!calls.canImport) return children;
  return (
    <FileDropArea
      className="import-zone"
      takes={({ dataTransfer }) => dataTransfer.types.includes('Files')}
      onFiles={({ files }) => {
        if (files.length > 0) void calls.importFiles([...files]);
      }}
      icon="upload"
      label={t('transcription.import.drop')}
    >
      {children}
    </FileDropArea>
  );
}
