import { folderName } from '../../../src/application/projects/derive-projects.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import type { RevertedFile, RevertPreview } from '../../../src/domain/git/task-changes.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useFocusComposer } from '../../composer/use-focus-composer.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import './undo-dialog.css';

const FILES_SHOWN = 50;
const KIND_ICONS: Readonly<Record<RevertedFile['kind'], IconName>> = {
  added: 'trash',
  modified: 'undo',
  deleted: 'refresh',
};
const UNKEPT = { added: 'unkept', modified: 'unkept', deleted: 'lost' } as const;

/** Asks before a request is undone, and tells what becomes of the files. */
export function UndoDialog() {
  const t = useT();
  const { chats } = useApp();
  const focusComposer = useFocusComposer();
  const undo = useStore(state => state.ui.undo);
  const confirm = () => {
    // What was asked comes back there.
    focusComposer();
    void chats.confirmUndo();
  };
  return (
    <Dialog
      open={undo !== null}
      onClose={() => chats.cancelUndo()}
      title={t('undo.title')}
      footer={
        <>
          <Button data-autofocus="" onClick={() => chats.cancelUndo()}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" icon="undo" disabled={!undo?.preview} onClick={confirm}>
            {t('undo.confirm')}
          </Button>
        </>
      }
    >
      <div className="undo-dialog">
        <p>{t('undo.text')}</p>
        {undo?.preview ? (
          <Preview preview={undo.preview} />
        ) : (
          <p className="undo-dialog-loading" role="status">
            <Spinner />
            {t('undo.loading')}
          </p>
        )}
      </div>
    </Dialog>
  );
}

function Preview({
  preview: { recorded, files, unrecorded },
}: {
  readonly preview: RevertPreview;
}) {
  const t = useT();
  if (!recorded) return <Callout tone="warn">{t('undo.notRecorded')}</Callout>;
  const hidden = files.length - FILES_SHOWN;
  return (
    <>
      {/* Of a folder without a record nobody knows it. */}
      {files.length === 0 && unrecorded.length === 0 && <p>{t('undo.noFiles')}</p>}
      {files.length > 0 && (
        <section>
          <h3 className="undo-dialog-heading">{t('undo.files')}</h3>
          <ul className="undo-dialog-files" aria-label={t('undo.files')}>
            {files.slice(0, FILES_SHOWN).map(file => (
              <File key={file.path} file={file} />
            ))}
          </ul>
          {hidden > 0 && (
            <p className="undo-dialog-more">{t('chat.step.filesHidden', { count: hidden })}</p>
          )}
        </section>
      )}
      {unrecorded.map(({ folder, reason }) => (
        <Callout key={folder} tone="warn">
          {t('undo.unrecorded', { folder: folderName(folder), reason: t(`undo.reason.${reason}`) })}
        </Callout>
      ))}
    </>
  );
}

function File({ file: { path, kind, unkept } }: { readonly file: RevertedFile }) {
  const t = useT();
  return (
    <li title={readablePath(path)}>
      <Icon name={unkept ? 'info' : KIND_ICONS[kind]} />
      <span className="undo-dialog-name">{lastSegment(path)}</span>
      <span className="undo-dialog-kind">{t(`undo.kind.${unkept ? UNKEPT[kind] : kind}`)}</span>
    </li>
  );
}
