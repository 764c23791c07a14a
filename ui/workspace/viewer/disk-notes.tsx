/** What the user should know of the file on disk while they look at its text. */
import { formatBytes } from '../../../src/application/texts/formats.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { useDiscardGuard } from '../drafts/use-discard-guard.tsx';
import type { FileText } from './use-file-text.ts';

interface DiskNotesProps {
  readonly path: string;
  readonly file: FileText;
}

export function DiskNotes({ path, file }: DiskNotesProps) {
  const t = useT();
  const discard = useDiscardGuard();
  const { content, hasChangedOnDisk } = file;
  return (
    <>
      {hasChangedOnDisk && (
        <Callout
          tone="warn"
          actions={
            <Button size="sm" onClick={() => discard.guard([path], () => {})}>
              {t('files.reloadFromDisk')}
            </Button>
          }
        >
          {t('files.changedOnDisk')}
        </Callout>
      )}
      {content?.kind === 'text' && content.truncated && (
        <p className="viewer-note">
          {t('files.truncated', { size: formatBytes(content.size, t.language) })}
        </p>
      )}
      {discard.element}
    </>
  );
}
