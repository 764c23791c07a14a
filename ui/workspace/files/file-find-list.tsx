/** Files whose names match what stands in the filter, over all folders of the task. */

import { pathKeyFor } from '../../../src/application/files/workspace-paths.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import type { FoundFile } from '../../../src/domain/files/file-listings.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { FileIcon } from '../../files/file-icon.tsx';
import { classNames } from '../../kit/class-names.ts';
import './file-find-list.css';

const TYPING_PAUSE_MS = 200;

interface FileFindListProps {
  readonly roots: readonly PaneRoot[];
  readonly query: string;
  /** Another number searches again. */
  readonly version: number;
  readonly selected: string | null;
  readonly onSelect: (path: string) => void;
  readonly onRetry: () => void;
}

interface Found extends FoundFile {
  readonly root: PaneRoot;
}

export function FileFindList({
  roots,
  query,
  version,
  selected,
  onSelect,
  onRetry,
}: FileFindListProps) {
  const t = useT();
  const { ports, capabilities } = useApp();
  const found = useResource(
    async () => {
      const outcomes = await Promise.allSettled(
        roots.map(({ path }) => ports.files.find(path, query)),
      );
      return mergeFound(roots, outcomes, capabilities.executionPlatform);
    },
    [ports, roots, query, version],
    { keep: true, delayMs: TYPING_PAUSE_MS },
  );
  if (!found.value) return <p className="file-find-note">{t('files.searching')}</p>;
  const { files, failed } = found.value;
  return (
    <>
      {failed.length > 0 && (
        <RetryCallout retry={onRetry}>
          {t('files.searchFailed', { folders: failed.join(', ') })}
        </RetryCallout>
      )}
      {files.length === 0 && failed.length === 0 && (
        <p className="file-find-note">{t('files.notFound')}</p>
      )}
      <ul className="file-find" aria-label={t('files.found')}>
        {files.map(({ path, rel, root }) => (
          <li key={path}>
            <button
              type="button"
              title={readablePath(path)}
              aria-current={path === selected ? 'true' : undefined}
              className={classNames('file-find-row', path === selected && 'is-selected')}
              onClick={() => onSelect(path)}
            >
              <FileIcon name={path} />
              <span className="file-find-name">{lastSegment(rel)}</span>
              <span className="file-find-place">{placeOf(root, rel)}</span>
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

/** A file that lies in several folders of the task is the first one's. */
function mergeFound(
  roots: readonly PaneRoot[],
  outcomes: readonly PromiseSettledResult<readonly FoundFile[]>[],
  platform: string,
) {
  const keyOf = pathKeyFor(platform);
  const files = new Map<string, Found>();
  const failed: string[] = [];
  for (const [index, root] of roots.entries()) {
    const outcome = outcomes[index];
    if (outcome?.status !== 'fulfilled') {
      failed.push(root.label);
      continue;
    }
    for (const file of outcome.value) {
      const key = keyOf(file.path);
      if (!files.has(key)) files.set(key, { ...file, root });
    }
  }
  return { files: [...files.values()], failed };
}

function placeOf(root: PaneRoot, rel: string): string {
  return [root.label, ...rel.split('/').slice(0, -1)].join('/');
}
