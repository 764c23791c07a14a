import { useState } from 'react';
import { fileSchemeUrl } from '../../../src/application/files/workspace-paths.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useShownFile } from '../../files/use-shown-file.ts';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Picture } from './picture.tsx';
import { Unreadable } from './unreadable.tsx';

interface ImageViewProps {
  readonly path: string;
  /** Another number loads the image again. */
  readonly version: number;
}

export function ImageView({ path, version }: ImageViewProps) {
  const [tries, setTries] = useState(0);
  const [failed, setFailed] = useState<string>();
  // A whole number, as servers want it, and another one whenever either grows.
  const shown = `${fileSchemeUrl(path)}?v=${version + tries}`;
  const { address, failed: isMissing } = useShownFile(shown);
  if (isMissing || (address !== null && failed === address)) {
    return <Unreadable path={path} retry={() => setTries(tries + 1)} />;
  }
  if (address === null) return <LoadingBox className="pane-empty" size={18} />;
  return <Picture address={address} name={lastSegment(path)} onError={() => setFailed(address)} />;
}
