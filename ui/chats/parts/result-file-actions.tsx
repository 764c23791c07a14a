import { useState } from 'react';
import type { AppCore } from '../../../src/application/app/app-core.ts';
import { isExecutableFile } from '../../../src/domain/files/executable-files.ts';
import {
  fileOpenerOf,
  opensInNotepad,
  previewKind,
  previewsInApp,
} from '../../../src/domain/files/preview-kind.ts';
import {
  isRemoteWorkspacePath,
  parseRemoteWorkspacePath,
} from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { type PeerChatAccess, usePeerChat } from '../../computers/peer-chat-context.ts';
import { PeerFileDialog } from '../../computers/peer-file-dialog.tsx';
import { useFilePreview } from '../../files/use-file-preview.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';

interface FileAction {
  readonly icon: IconName;
  readonly label: string;
  /** Stands on the button when the action is the main one; `label` without it. */
  readonly word?: string;
  run(): unknown;
}

interface ResultFileActionsProps {
  readonly path: string;
  /** At the far end of a card or a compact one, or right beside the words of a step. */
  readonly layout: 'card' | 'compact' | 'beside';
}

/** What can be done with a file of the agent's. Only the main thing is always in sight. */
export function ResultFileActions(props: ResultFileActionsProps) {
  const peer = usePeerChat();
  return peer ? <PeerFileAction path={props.path} peer={peer} /> : <OwnFileActions {...props} />;
}

interface PeerFileActionProps {
  readonly path: string;
  readonly peer: PeerChatAccess;
}

/** A file of another computer can be read, and nothing else. */
function PeerFileAction({ path, peer }: PeerFileActionProps) {
  const t = useT();
  const [open, setOpen] = useState(false);
  return (
    <>
      <IconButton
        size="xs"
        icon="eye"
        label={t('common.preview')}
        disabled={!peer.online}
        onClick={() => setOpen(true)}
      />
      {open && (
        <PeerFileDialog
          path={path}
          computer={peer.deviceName}
          read={peer.readFile}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

function OwnFileActions({ path, layout }: ResultFileActionsProps) {
  const [main, ...others] = useFileActions(path);
  if (!main) return null;
  const buttons = [
    layout === 'card' ? (
      <Button key="main" size="sm" title={main.label} onClick={main.run}>
        {main.word ?? main.label}
      </Button>
    ) : (
      <IconButton key="main" size="xs" icon={main.icon} label={main.label} onClick={main.run} />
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

function useFileActions(path: string): readonly FileAction[] {
  const t = useT();
  const app = useApp();
  const { preview, open } = useFilePreview();
  const opener = useStore(({ settings }) => fileOpenerOf(settings.fileOpener));
  const { capabilities, fileActions, workspace } = app;
  if (isRemoteWorkspacePath(path)) {
    // The panel shows what lies on a server, and offers it for download.
    const show = () => openOnServer(app, path);
    return [
      previewsInApp(path)
        ? { icon: 'eye', label: t('common.preview'), run: show }
        : { icon: 'externalLink', label: t('common.open'), run: show },
    ];
  }
  const { nativeApps } = capabilities;
  const actions: FileAction[] = [];
  if (previewsInApp(path)) {
    actions.push({ icon: 'eye', label: t('common.preview'), run: () => preview(path) });
  }
  if (previewKind(path) === 'html') {
    const run = () => workspace.openPage(path);
    actions.push({ icon: 'globe', label: t('artifact.open'), run });
  }
  if (nativeApps) {
    const run = () => fileActions.showInFolder(path);
    actions.push({ icon: 'folderOpen', label: t('common.showInFolder'), run });
  }
  const isEdited = opensInNotepad(path, nativeApps ? opener : 'notepad');
  // To open a program would be to run it.
  if (!isEdited && nativeApps && isExecutableFile(path)) return actions;
  const opening: FileAction = {
    icon: isEdited || nativeApps ? 'externalLink' : 'download',
    label: t(isEdited ? 'files.openNotepad' : nativeApps ? 'files.openSystem' : 'files.download'),
    word: t(isEdited || nativeApps ? 'common.open' : 'files.download'),
    run: () => open(path),
  };
  return previewsInApp(path) ? [...actions, opening] : [opening, ...actions];
}

/** The address tells whose chat the server's folder belongs to. */
function openOnServer({ workspace, toasts }: AppCore, path: string): void {
  try {
    workspace.openWorkspaceFile(path, parseRemoteWorkspacePath(path).chatId);
  } catch {
    toasts.toastKey('files.unavailable', 'error');
  }
}
