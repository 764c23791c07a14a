/** Lets the user choose a folder or files of another computer. Whose, only its owner knows. */
import { type KeyboardEvent, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { PeerFolderPage } from '../../../src/domain/computers/peer-files.ts';
import type { PeerPick } from '../../../src/domain/computers/remote-control.ts';
import { useHomeApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { LoadStatus } from '../../chats/load-status.tsx';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { PeerFolderList } from './peer-folder-list.tsx';
import './peer-path-picker.css';

interface PeerPathPickerProps {
  readonly kind: PeerPick['kind'];
  /** Null: the home folder over there. */
  readonly initialPath: string | null;
  readonly browse: (path: string | null, withFiles: boolean) => Promise<PeerFolderPage>;
  /** Called once; null when the user chooses nothing. */
  readonly answer: (paths: readonly string[] | null) => void;
  readonly title: string;
}

export function PeerPathPicker({ kind, initialPath, browse, answer, title }: PeerPathPickerProps) {
  const t = useT();
  const app = useHomeApp();
  const withFiles = kind !== 'folder';
  const [path, setPath] = useState(initialPath);
  const [typed, setTyped] = useState<string | null>(null);
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const choosing = useAction({ exclusive: true });
  const folder = useOptimisticResource(app, JSON.stringify([path, withFiles]), () =>
    browse(path, withFiles),
  );
  const page = folder.value;
  const isReady = page !== null && !folder.loading && folder.error === null;
  const shownPath = typed ?? page?.path ?? path ?? '';
  /** A folder that the user has written and not opened. */
  const written = typed === null || typed === page?.path ? null : typed.trim();
  const canChoose = withFiles
    ? written === null && isReady && chosen.length > 0
    : written === null
      ? isReady
      : written !== '';

  const goTo = (next: string | null) => {
    if (choosing.busy) return;
    choosing.setError(null);
    setChosen([]);
    setTyped(null);
    if (next === path) folder.refresh().catch(() => {});
    else setPath(next);
  };
  const toggle = (file: string) => {
    if (chosen.includes(file)) setChosen(chosen.filter(one => one !== file));
    else setChosen(kind === 'file' ? [file] : [...chosen, file]);
  };
  const choose = () => {
    if (!canChoose || choosing.busy) return;
    if (withFiles) answer(chosen);
    else if (written === null) answer(page && [page.path]);
    // The other computer says what the written path really is.
    else
      void choosing.run(
        () => browse(written, false),
        found => answer([found.path]),
      );
  };
  const openTyped = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    goTo(shownPath.trim() || null);
  };
  const loadError = folder.error === null ? null : errorMessageText(t, folder.error);

  return (
    <Dialog
      open
      size="lg"
      className="peer-picker"
      title={title}
      onClose={() => answer(null)}
      footer={
        <>
          <Button onClick={() => answer(null)}>{t('common.cancel')}</Button>
          <Button variant="primary" busy={choosing.busy} disabled={!canChoose} onClick={choose}>
            {t(withFiles ? 'peers.pick.chooseFiles' : 'peers.chooseFolder')}
          </Button>
        </>
      }
    >
      <div className="peer-picker-bar">
        <IconButton
          icon="arrowUp"
          label={t('peers.pick.up')}
          disabled={!isReady || page.parent === null || choosing.busy}
          onClick={() => goTo(page?.parent ?? null)}
        />
        <TextField
          className="peer-picker-path"
          aria-label={t('peers.folderPath')}
          placeholder={t('peers.folderPath')}
          spellCheck={false}
          disabled={choosing.busy}
          value={shownPath}
          onChange={({ target }) => {
            setTyped(target.value);
            choosing.setError(null);
          }}
          onKeyDown={openTyped}
        />
        <Button disabled={choosing.busy} onClick={() => goTo(shownPath.trim() || null)}>
          {t('peers.openFolder')}
        </Button>
      </div>
      <LoadStatus
        loading={false}
        label=""
        error={choosing.error ?? loadError}
        retry={choosing.error ? choose : () => void folder.refresh().catch(() => {})}
      />
      <PeerFolderList
        page={page}
        loading={folder.loading}
        disabled={!isReady || choosing.busy}
        emptyText={isReady ? t(withFiles ? 'peers.pick.emptyFiles' : 'peers.pick.empty') : null}
        chosen={chosen}
        onOpen={goTo}
        onToggle={toggle}
      />
    </Dialog>
  );
}
