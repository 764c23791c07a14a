/** Commits the files that the user chooses, in one repository after another. */
import { type KeyboardEvent, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { KnownChanges } from '../../../src/application/workspace/changes/git-action-sets.ts';
import type { FileChange } from '../../../src/domain/git/repository-changes.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { ChangeCount } from '../../chats/journal/change-count.tsx';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { isSubmitKey } from '../../kit/submit-key.ts';
import { TextArea } from '../../kit/text-area.tsx';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { ChangeLetter } from './change-status.tsx';
import './commit-dialog.css';

const MESSAGE_MAX = 500;
const FILE_PX = 28;

interface CommitDialogProps {
  readonly repos: readonly KnownChanges[];
  readonly message: string;
  readonly onClose: () => void;
  /** The summaries of the commits that were made. */
  readonly onDone: (summaries: readonly string[]) => void;
}

export function CommitDialog({ repos, message: proposed, onClose, onDone }: CommitDialogProps) {
  const t = useT();
  const { workspaceGit, toasts } = useApp();
  const { busy, error, setError, run } = useAction({ exclusive: true });
  const [message, setMessage] = useState(proposed);
  const [excluded, setExcluded] = useState<ReadonlySet<string>>(() => new Set());
  const [committed, setCommitted] = useState<readonly string[]>([]);

  const left = repos.filter(({ root }) => !committed.includes(root.path));
  const chosen = left.map(({ root, changes }) => ({
    root,
    paths: changes.changes
      .map(({ path }) => path)
      .filter(path => !excluded.has(keyOf(root.path, path))),
  }));
  const isReady = message.trim() !== '' && chosen.some(({ paths }) => paths.length > 0);

  const commit = () =>
    run(
      () => workspaceGit.commit(chosen, message.trim()),
      ({ summaries, failure }) => {
        if (!failure) return onDone(summaries);
        const done = chosen.filter(({ paths }) => paths.length > 0).slice(0, summaries.length);
        setCommitted([...committed, ...done.map(({ root }) => root.path)]);
        if (summaries.length > 0)
          toasts.toastKey('git.committed', 'info', { summary: summaries.join(', ') });
        setError(errorMessageText(t, failure.error));
      },
    );
  const commitByKey = (event: KeyboardEvent) => {
    if (!isSubmitKey(event)) return;
    event.preventDefault();
    if (isReady) void commit();
  };
  const close = () => {
    if (!busy) onClose();
  };
  const toggle = (key: string) =>
    setExcluded(keys => {
      const next = new Set(keys);
      if (!next.delete(key)) next.add(key);
      return next;
    });

  return (
    <Dialog
      open
      onClose={close}
      title={t('git.commitTitle')}
      footer={
        <>
          <Button disabled={busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" busy={busy} disabled={!isReady} onClick={commit}>
            {t('git.commit')}
          </Button>
        </>
      }
    >
      <div className="commit-dialog">
        {error !== null && <Callout tone="err">{error}</Callout>}
        <TextArea
          label={t('git.commitMessage')}
          placeholder={t('git.commitPlaceholder')}
          rows={3}
          maxLength={MESSAGE_MAX}
          data-autofocus=""
          value={message}
          onChange={event => setMessage(event.target.value)}
          onKeyDown={commitByKey}
        />
        <section className="commit-files" aria-label={t('git.commitSelect')}>
          <span className="field-label">{t('git.commitSelect')}</span>
          <div className="commit-files-list">
            {left.map(({ root, changes }) => (
              <section key={root.path} aria-label={nameOf(root, repos)}>
                {repos.length > 1 && <h3 title={root.path}>{nameOf(root, repos)}</h3>}
                <WindowedList
                  items={changes.changes}
                  itemKey={({ path }) => path}
                  estimate={FILE_PX}
                  renderItem={change => (
                    <CommitFile
                      change={change}
                      checked={!excluded.has(keyOf(root.path, change.path))}
                      onToggle={() => toggle(keyOf(root.path, change.path))}
                    />
                  )}
                />
              </section>
            ))}
          </div>
        </section>
      </div>
    </Dialog>
  );
}

interface CommitFileProps {
  readonly change: FileChange;
  readonly checked: boolean;
  readonly onToggle: () => void;
}

function CommitFile({ change, checked, onToggle }: CommitFileProps) {
  const t = useT();
  const { path, status, binary } = change;
  return (
    // biome-ignore lint/a11y/useSemanticElements: the whole row is pressed, with all that it tells
    <button
      type="button"
      role="checkbox"
      className="commit-file"
      aria-checked={checked}
      aria-label={`${path}, ${t(`changes.status.${status}`)}`}
      title={path}
      onClick={onToggle}
    >
      <span className="commit-file-box">{checked && <Icon name="check" size={12} />}</span>
      <span className="commit-file-path">{path}</span>
      {!binary && <ChangeCount {...change} />}
      <ChangeLetter status={status} />
    </button>
  );
}

/** Two folders may share a name: then their paths tell them apart. */
function nameOf(root: KnownChanges['root'], repos: readonly KnownChanges[]): string {
  const alike = repos.filter(repo => repo.root.label === root.label);
  return alike.length > 1 ? root.path : root.label;
}

function keyOf(root: string, path: string): string {
  return `${root}\n${path}`;
}
