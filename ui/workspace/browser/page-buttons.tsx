import { isWebUrlText } from '../../../src/application/ports/external-links.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { annotateStartLabel } from './annotator/annotate-shortcut.ts';

interface PageButtonsProps {
  readonly url: string;
  /** Undefined while there is nothing to be marked up. */
  readonly onAnnotate: (() => void) | undefined;
}

export function PageButtons({ url, onAnnotate }: PageButtonsProps) {
  const t = useT();
  const app = useApp();
  const { clientPlatform } = useCapabilities();
  return (
    <>
      <IconButton
        icon="pencil"
        size="sm"
        label={annotateStartLabel(t, clientPlatform)}
        disabled={!onAnnotate}
        onClick={onAnnotate}
      />
      <IconButton
        icon="externalLink"
        size="sm"
        label={t('browser.external')}
        disabled={!isWebUrlText(url)}
        onClick={() => void app.openExternal(url)}
      />
    </>
  );
}
