import { isExecutableFile } from '../../../src/domain/files/executable-files.ts';
import { isRemoteWorkspacePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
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
  /** At the far end of a card or a compact one, or right beside the words of a step. */
  readonly layout: 'card' | 'compact' | 'beside';
}

/** What can be done with a file of the agent's. Only the main thing is always in sight. */
export function ResultFileActions({ path, layout }: ResultFileActionsProps) {
  const [main, ...others] = useFileActions(path);
  const mainProps = { title: main.label, onClick: main.run };
  const buttons = [
    layout === 'card' ? (
      <Button key="main" size="sm" {...mainProps}>
        {main.word ?? main.label}
      </Button>
    ) : (
      <IconButton key="main" size="xs" icon={main.icon} label={main.label} {...mainProps} />
    ),
    ...others.map(({ icon, label, run }) => (
      <IconButton
        key={icon}
        size="xs"
        icon={icon}
        label={label}
        className="result-file-extra"
        onClick={run}
      />
    )),
  ];
  return layout === 'beside' ? buttons : buttons.toReversed();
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
