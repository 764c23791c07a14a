import { isExecutableFile } from '../../../src/domain/executable-files.ts';
import { isRemoteWorkspacePath } from '../../../src/domain/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';

interface FileAction {
  readonly icon: IconName;
  readonly label: string;
  /** Stands on the button when the action is the main one; `label` without it. */
  readonly word?: string;
  run(): Promise<unknown>;
}

interface ResultFileActionsProps {
  readonly path: string;
  /** The main action is a button with words. */
  readonly worded: boolean;
}

/** What can be done with a file of the agent's, the main thing last. */
export function ResultFileActions({ path, worded }: ResultFileActionsProps) {
  const [main, ...others] = useFileActions(path);
  // A program may take seconds to come up, and a second press would open it twice.
  const { run } = useAction({ exclusive: true });
  return (
    <>
      {others.toReversed().map(action => (
        <IconButton
          key={action.icon}
          size="xs"
          icon={action.icon}
          label={action.label}
          className="result-file-extra"
          onClick={action.run}
        />
      ))}
      {worded ? (
        <Button size="sm" title={main.label} onClick={() => run(main.run)}>
          {main.word ?? main.label}
        </Button>
      ) : (
        <IconButton size="xs" icon={main.icon} label={main.label} onClick={() => run(main.run)} />
      )}
    </>
  );
}

function useFileActions(path: string): readonly [main: FileAction, ...others: FileAction[]] {
  const t = useT();
  const { fileActions, capabilities } = useApp();
  const save: FileAction = {
    icon: 'download',
    label: t('files.saveCopy'),
    run: () => fileActions.saveCopy(path),
  };
  if (!capabilities.nativeApps || isRemoteWorkspacePath(path)) return [save];
  const show: FileAction = {
    icon: 'folderOpen',
    label: t('common.showInFolder'),
    run: () => fileActions.showInFolder(path),
  };
  // To open a program would be to run it.
  if (isExecutableFile(path)) return [show, save];
  const open: FileAction = {
    icon: 'externalLink',
    label: t('files.openSystem'),
    word: t('common.open'),
    run: () => fileActions.openFile(path),
  };
  return [open, show, save];
}
