/** What has changed in one file. */
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import type { FileChange, FileDiff } from '../../../src/domain/git/repository-changes.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { ChangeCount } from '../../chats/journal/change-count.tsx';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { FileIcon } from '../../files/file-icon.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { StructuredDiff } from './structured-diff.tsx';
import './diff-view.css';

interface DiffViewProps {
  readonly load: () => Promise<FileDiff>;
  readonly change: FileChange;
  /** Another number tells that the file may have changed again. */
  readonly version: number;
  /** Absent where there is nothing to go back to. */
  readonly onBack?: (() => void) | undefined;
  readonly active: boolean;
}

export function DiffView({ load, change, version, onBack, active }: DiffViewProps) {
  const t = useT();
  const { path, binary } = change;
  const { value, error, reload } = useResource(load, [path, version], {
    keep: true,
    scope: path,
    paused: !active,
    reuseOnResume: true,
  });
  const name = lastSegment(path);
  const shown = readablePath(path);
  return (
    <section className="diff-view" aria-label={name}>
      <header className="diff-view-head">
        {onBack && (
          <IconButton icon="arrowLeft" size="sm" label={t('common.back')} onClick={onBack} />
        )}
        <FileIcon name={name} />
        <span className="diff-view-name">{name}</span>
        <span className="diff-view-path" title={shown}>
          <bdi dir="ltr">{shown.slice(0, -name.length - 1)}</bdi>
        </span>
        {!binary && !(value && isUnchanged(value)) && <ChangeCount {...change} />}
      </header>
      <div className="diff-view-body">
        {error !== null ? (
          <PaneEmpty icon="alertCircle" title={t('files.unreadable')}>
            <RetryCallout retry={reload}>{errorMessageText(t, error)}</RetryCallout>
          </PaneEmpty>
        ) : (
          <DiffBody diff={value} />
        )}
      </div>
    </section>
  );
}

/** Since it was listed, it may have been committed. */
function isUnchanged({ binary, truncated, hunks }: FileDiff): boolean {
  return !binary && !truncated && hunks.length === 0;
}

function DiffBody({ diff }: { readonly diff: FileDiff | null }) {
  const t = useT();
  if (!diff) return <LoadingBox className="pane-empty" />;
  if (diff.binary) return <PaneEmpty icon="file" title={t('changes.binaryDiff')} />;
  if (diff.hunks.length > 0) return <StructuredDiff diff={diff} />;
  // Comparing took too long.
  if (diff.truncated)
    return <PaneEmpty icon="alertCircle" title={t('project.home.diffTooLarge')} />;
  return <PaneEmpty icon="check" title={t('changes.noDiff')} />;
}
