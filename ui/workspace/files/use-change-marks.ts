import {
  buildChangeIndex,
  type ChangeIndex,
  EMPTY_CHANGE_INDEX,
} from '../../../src/application/workspace/changes/change-index.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';

/** What git knows of the folders. Until a new answer comes the old marks stay. */
export function useChangeMarks(roots: readonly PaneRoot[], version: number): ChangeIndex {
  const { ports, capabilities } = useApp();
  const marks = useResource(
    async () => {
      const answers = await Promise.all(
        // One that isn't in a repository, or can't be reached, only lacks its marks.
        roots.map(({ path }) => ports.workspace.changes(path).catch(() => null)),
      );
      return buildChangeIndex(answers, capabilities.executionPlatform);
    },
    [ports, roots, version],
    { keep: true },
  );
  return marks.value ?? EMPTY_CHANGE_INDEX;
}
