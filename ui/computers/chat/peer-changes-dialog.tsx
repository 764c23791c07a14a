import { useState } from 'react';
import type { PeerChat } from '../../../src/application/computers/peers-state.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import type { PeerTaskChanges } from '../../../src/domain/computers/peer-files.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import type { FileChange } from '../../../src/domain/git/repository-changes.ts';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { ChangeTreeView } from '../../workspace/changes/change-tree.tsx';
import { DiffView } from '../../workspace/changes/diff-view.tsx';
import './peer-changes-dialog.css';

interface PeerChangesDialogProps {
  readonly chat: PeerChat;
  /** Of the computer. */
  readonly name: string;
}

interface ChosenFile {
  readonly root: string;
  readonly change: FileChange;
}

/** What the task has changed in its folders over there. */
export function PeerChangesDialog({ chat, name }: PeerChangesDialogProps) {
  const t = useT();
  const home = useHomeApp();
  const open = useHomeStore(({ ui }) => ui.peerChangesOpen);
  return (
    <Dialog
      open={open}
      size="xl"
      title={t('peers.changes.title')}
      description={t('peers.files.on', { name })}
      onClose={() => home.patchUi({ peerChangesOpen: false })}
    >
      <Changes chat={chat} />
    </Dialog>
  );
}

function Changes({ chat: { deviceId, chatId } }: Pick<PeerChangesDialogProps, 'chat'>) {
  const t = useT();
  const { remoteControl } = useHomeApp().ports;
  const [chosen, setChosen] = useState<ChosenFile | null>(null);
  const changes = useResource(
    () => remoteControl.taskChanges(deviceId, chatId),
    [remoteControl, deviceId, chatId],
  );
  if (chosen) {
    const { root, change } = chosen;
    return (
      <DiffView
        active
        change={change}
        version={0}
        load={() => remoteControl.taskDiff(deviceId, chatId, root, change.path)}
        onBack={() => setChosen(null)}
      />
    );
  }
  if (changes.error !== null) {
    return <RetryCallout retry={changes.reload}>{peerErrorText(t, changes.error)}</RetryCallout>;
  }
  if (!changes.value) return <LoadingBox className="peer-changes-loading" size={18} />;
  return (
    <>
      <ChangedFolders changes={changes.value} onChoose={setChosen} />
      <Button variant="text" icon="refresh" onClick={changes.reload}>
        {t('common.refresh')}
      </Button>
    </>
  );
}

interface ChangedFoldersProps {
  readonly changes: PeerTaskChanges;
  readonly onChoose: (file: ChosenFile) => void;
}

function ChangedFolders({ changes: { recorded, folders }, onChoose }: ChangedFoldersProps) {
  const t = useT();
  const changed = recorded ? folders.filter(({ changes }) => changes.length > 0) : [];
  if (changed.length === 0) return <p className="peer-changes-note">{t('peers.changes.none')}</p>;
  return changed.map(({ root, changes, truncated }) => (
    <section key={root} className="peer-changes-folder">
      <h3 title={root}>{lastSegment(root) || root}</h3>
      <ChangeTreeView
        label={root}
        changes={changes}
        selected={null}
        onSelect={change => onChoose({ root, change })}
      />
      {truncated && <p className="peer-changes-note">{t('peers.changes.truncated')}</p>}
    </section>
  ));
}
