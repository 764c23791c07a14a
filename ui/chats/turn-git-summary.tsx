import { useEffect, useMemo, useState } from 'react';
import type { TurnChanges } from '../../src/application/chats/turn-git-changes.ts';
import { workspaceRootList } from '../../src/application/files/workspace-paths.ts';
import { folderName } from '../../src/application/projects/derive-projects.ts';
import type { ChatRecord, MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { usePluralForm, useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import { ChangeCount } from './journal/change-count.tsx';
import './turn-git-summary.css';

const FILES_SHOWN = 3;

interface TurnGitSummaryProps {
  readonly chat: ChatRecord;
  /** The end of the turn. */
  readonly last: MessageRecord;
  /** The last request; null when there is none to undo. */
  readonly undoId: string | null;
}

/** What the repositories of the task's folders have not committed yet. */
export function TurnGitSummary({ chat, last, undoId }: TurnGitSummaryProps) {
  const hidden = useStore(state => state.settings.hideGitSummary);
  const summary = useTurnChanges(chat, `${last.id}|${chat.status}`, !hidden);
  return !hidden && summary && <Summary summary={summary} {...{ chat, undoId }} />;
}

function useTurnChanges(chat: ChatRecord, turn: string, enabled: boolean): TurnChanges {
  const t = useT();
  const { chats, ports, turnChanges } = useApp();
  const [workFolder, setWorkFolder] = useState<string | null>(null);
  const { id, settings } = chat;
  const known = useStore(() => chats.isKnownToHost(id));
  useEffect(() => {
    if (!enabled || !known) return;
    let current = true;
    ports.workspace.workFolderPath(id).then(
      path => current && setWorkFolder(path),
      // Without it the other folders are shown.
      () => {},
    );
    return () => {
      current = false;
    };
  }, [ports, id, known, enabled]);

  const name = t('workspace.workFolder');
  const roots = useMemo(
    () =>
      workspaceRootList(
        settings.folders,
        workFolder ? { path: workFolder, name } : null,
        folderName,
      ),
    [settings.folders, workFolder, name],
  );
  const [read, setRead] = useState<{ readonly summary: TurnChanges } | null>(null);
  useEffect(() => {
    if (!enabled || roots.length === 0) return;
    let current = true;
    void turnChanges.read(roots, JSON.stringify([id, turn])).then(summary => {
      if (current) setRead({ summary });
    });
    return () => {
      current = false;
    };
  }, [turnChanges, roots, id, turn, enabled]);
  return read ? read.summary : turnChanges.last(roots);
}

interface SummaryProps extends Pick<TurnGitSummaryProps, 'chat' | 'undoId'> {
  readonly summary: NonNullable<TurnChanges>;
}

function Summary({ summary, chat, undoId }: SummaryProps) {
  const t = useT();
  const pluralForm = usePluralForm();
  const { chats, workspace } = useApp();
  const [unfolded, setUnfolded] = useState(false);
  const { files, additions, deletions, truncated } = summary;
  const more = files.length - FILES_SHOWN;
  return (
    <section className="turn-git-summary" aria-label={t('chat.git.title')}>
      <div className="turn-git-summary-head">
        <Icon name="gitBranch" />
        <span>{t(`chat.git.files.${pluralForm(files.length)}`, { count: files.length })}</span>
        <span title={truncated ? t('chat.git.truncated') : undefined}>
          <ChangeCount additions={additions} deletions={deletions} />
        </span>
        {undoId !== null && (
          <Button
            variant="ghost"
            size="sm"
            icon="undo"
            title={t('chat.git.undoHint')}
            onClick={() => void chats.askUndo(chat.id, undoId)}
          >
            {t('chat.git.undo')}
          </Button>
        )}
        <Button size="sm" onClick={() => workspace.openGitChanges(chat.id)}>
          {t('chat.git.review')}
        </Button>
      </div>
      <ul>
        {files.slice(0, unfolded ? files.length : FILES_SHOWN).map(file => (
          <li key={`${file.folder}/${file.path}`}>
            <button
              type="button"
              className="turn-git-summary-change"
              title={file.label}
              onClick={() =>
                workspace.openGitChanges(chat.id, { folder: file.folder, path: file.path })
              }
            >
              <FileLabel label={file.label} />
              {!file.binary && <ChangeCount {...file} />}
            </button>
          </li>
        ))}
      </ul>
      {more > 0 && (
        <Button
          variant="ghost"
          size="sm"
          icon={unfolded ? 'chevronUp' : 'chevronDown'}
          aria-expanded={unfolded}
          onClick={() => setUnfolded(!unfolded)}
        >
          {unfolded ? t('chat.git.less') : t(`chat.git.more.${pluralForm(more)}`, { count: more })}
        </Button>
      )}
    </section>
  );
}

function FileLabel({ label }: { readonly label: string }) {
  const name = label.lastIndexOf('/') + 1;
  return (
    <span className="turn-git-summary-file">
      <span className="turn-git-summary-folder">{label.slice(0, name)}</span>
      {label.slice(name)}
    </span>
  );
}
