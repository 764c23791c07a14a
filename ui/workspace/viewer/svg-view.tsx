import { useState } from 'react';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { TextRead } from '../../../src/domain/files/file-listings.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { svgAddress } from '../diagrams/svg-address.ts';
import { Picture } from './picture.tsx';

interface SvgViewProps {
  readonly path: string;
  /** With the edits that aren't saved yet: while they are made, it may describe nothing. */
  readonly text: string;
  readonly content: TextRead | null;
}

/** A drawing as a picture. Of one that is cut or broken there is nothing to see. */
export function SvgView({ path, text, content }: SvgViewProps) {
  const t = useT();
  const [broken, setBroken] = useState<string>();
  const isCut = content?.kind === 'text' && content.truncated;
  if (isCut || broken === text) {
    const hint = isCut && formatBytes(content.size, t.language);
    return <PaneEmpty icon="fileImage" title={t('files.unreadable')} hint={hint} />;
  }
  return (
    <Picture address={svgAddress(text)} name={lastSegment(path)} onError={() => setBroken(text)} />
  );
}
