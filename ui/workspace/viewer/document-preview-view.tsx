import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { OpenElsewhere } from './unreadable.tsx';

/** Office documents have no preview of our own yet: another program shows them. */
export function DocumentPreviewView({ path }: { readonly path: string }) {
  const t = useT();
  return (
    <PaneEmpty icon="fileText" title={t('files.document.unavailable')}>
      <OpenElsewhere path={path} />
    </PaneEmpty>
  );
}
