/** A web page or a PDF file, in a frame of its own. */

import { isHosted } from '../../../infrastructure/web/web-bridge.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useShownFile } from '../../files/use-shown-file.ts';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Unreadable } from './unreadable.tsx';
import { useWhenShownAgain } from './use-when-shown-again.ts';

/** The browser's view of PDF files begins with the pages alone, as wide as there is room. */
export const PDF_VIEW = '#navpanes=0&view=FitH';

interface FramedFileProps {
  readonly path: string;
  readonly kind: 'html' | 'pdf';
  /** Another number loads the frame again. */
  readonly version: number;
  readonly hidden: boolean;
}

export function FramedFile({ path, kind, version, hidden }: FramedFileProps) {
  const { ports } = useApp();
  const address = useResource(() => ports.files.previewUrl(path), [ports, path], {
    paused: hidden,
    reuseOnResume: true,
  });
  const { controlled } = useCapabilities();
  const file = useShownFile(
    address.value && `${address.value}?v=${version}`,
    kind === 'pdf' ? 'application/pdf' : 'text/html',
  );
  useWhenShownAgain(hidden, () => address.error && address.reload());
  if (address.error) return <Unreadable path={path} retry={address.reload} />;
  if (file.failed) return <Unreadable path={path} retry={file.reload} />;
  if (!file.address) return <LoadingBox className="pane-empty" size={18} />;
  const frame = {
    className: 'viewer-frame',
    title: lastSegment(path),
    src: `${file.address}${kind === 'pdf' ? PDF_VIEW : ''}`,
  };
  // The page has a host of its own, from which it reaches the files beside it and nothing of ours.
  // The browser's view of PDF files runs in no sandbox, and their scripts run nowhere.
  return kind === 'html' ? (
    <iframe
      {...frame}
      sandbox={sandboxOf(address.value, controlled !== undefined)}
      allow="focus-without-user-activation 'none'"
      referrerPolicy="no-referrer"
    />
  ) : (
    <iframe {...frame} referrerPolicy="no-referrer" />
  );
}

function sandboxOf(address: string | null, controlled: boolean): string {
  // What was fetched from another computer would have our own host here.
  if (controlled) return 'allow-scripts allow-forms';
  // The address opens the host's other files as well: no script of the page may read it.
  return address !== null && isHosted(address) ? '' : 'allow-scripts allow-forms allow-same-origin';
}
