import { isRemoteWorkspacePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';

interface UnreadableProps {
  readonly path: string;
  readonly retry: () => void;
  readonly busy?: boolean;
}

/** A file that doesn't show here can be tried again, or seen elsewhere. */
export function Unreadable({ path, retry, busy = false }: UnreadableProps) {
  const t = useT();
  return (
    <PaneEmpty icon="alertCircle" title={t('files.unreadable')}>
      <div className="viewer-actions">
        <Button icon="refresh" busy={busy} onClick={retry}>
          {t('common.retry')}
        </Button>
        <OpenElsewhere path={path} />
      </div>
    </PaneEmpty>
  );
}

export function OpenElsewhere({ path }: { readonly path: string }) {
  const t = useT();
  const { capabilities, fileActions } = useApp();
  return !capabilities.nativeApps || isRemoteWorkspacePath(path) ? (
    <Button icon="download" onClick={() => fileActions.saveCopy(path)}>
      {t('files.download')}
    </Button>
  ) : (
    <Button icon="externalLink" onClick={() => fileActions.openFile(path)}>
      {t('files.openSystem')}
    </Button>
  );
}
