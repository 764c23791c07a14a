import { formatBytes } from '../../src/application/texts/formats.ts';
import { peerErrorText } from '../../src/application/texts/screen-error-texts.ts';
import type { PeerFileContent } from '../../src/domain/computers/peer-files.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import { useResource } from '../app/use-resource.ts';
import { useT } from '../app/use-t.ts';
import { RetryCallout } from '../chats/retry-callout.tsx';
import { LoadingBox } from '../kit/loading-box.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import './peer-file-dialog.css';

interface PeerFileDialogProps {
  readonly path: string;
  /** The name of the computer that has the file. */
  readonly computer: string;
  readonly read: (path: string) => Promise<PeerFileContent>;
  readonly onClose: () => void;
}

/** The text of a file on another computer. */
export function PeerFileDialog({ path, computer, read, onClose }: PeerFileDialogProps) {
  const t = useT();
  const { value, error, reload } = useResource(() => read(path), [path]);
  return (
    <Dialog
      open
      size="lg"
      title={lastSegment(path)}
      description={t('peers.files.on', { name: computer })}
      onClose={onClose}
    >
      {error !== null && (
        <RetryCallout icon="refresh" retry={reload}>
          {peerErrorText(t, error)}
        </RetryCallout>
      )}
      {error === null && !value && <LoadingBox size={18} />}
      {value && <Content content={value} />}
    </Dialog>
  );
}

function Content({ content }: { readonly content: PeerFileContent }) {
  const t = useT();
  if (content.kind === 'binary') {
    return <p>{t('peers.files.binary', { size: formatBytes(content.size, t.language) })}</p>;
  }
  return (
    <>
      {content.truncated && <p className="peer-file-note">{t('peers.files.truncated')}</p>}
      <pre className="peer-file-text selectable">{content.text}</pre>
    </>
  );
}
