/** Says on which branch the task's folder is, and leads to the others. */
import { useRef, useState } from 'react';
import type { BranchList } from '../../src/domain/git/repository-changes.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Chip } from '../kit/chip.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { moveAmongRows } from '../tasks/move-among-rows.ts';
import { PopoverSearchField } from '../tasks/popover-search-field.tsx';
import { TaskPopover } from '../tasks/task-popover.tsx';
import { branchesNamed } from './branches-named.ts';
import { NewBranchDialog } from './new-branch-dialog.tsx';
import { useBranches } from './use-branches.ts';
import './git-branch-chip.css';

export function GitBranchChip({ folder }: { readonly folder: string }) {
  const t = useT();
  const app = useApp();
  const chip = useRef<HTMLButtonElement>(null);
  const { list, distrusted, switching, switchTo, create } = useBranches(folder);
  const [open, setOpen] = useState(false);
  /** Where a new branch starts, while its dialog is open. */
  const [base, setBase] = useState<string | null>();

  if (distrusted) {
    const reason = t('git.error.ownership');
    return (
      <Chip
        icon="gitBranch"
        tone="warn"
        caret={false}
        title={reason}
        onClick={() => app.toasts.toast(reason, 'error')}
      >
        {t('git.branch.distrusted')}
      </Chip>
    );
  }
  if (!list) return null;

  const branch = list.current ?? t('git.branch.detached');
  const label = t('git.branch.label', { branch });
  const close = () => setOpen(false);
  const begin = (start: string | null) => {
    close();
    setBase(start === list.current ? null : start);
  };
  return (
    <>
      <Chip
        ref={chip}
        icon="gitBranch"
        className="git-branch-chip"
        aria-label={label}
        title={label}
        aria-haspopup="dialog"
        aria-expanded={open}
        // A disabled button would lose the focus, which comes back here from the list.
        aria-disabled={switching}
        aria-busy={switching}
        onClick={() => setOpen(!open && !switching)}
      >
        {branch}
      </Chip>
      <TaskPopover
        open={open}
        onClose={close}
        anchor={chip}
        align="end"
        label={t('git.branch.list')}
        searched
      >
        <BranchChoice
          list={list}
          onSwitch={chosen => {
            close();
            switchTo(chosen);
          }}
          onCreate={begin}
        />
      </TaskPopover>
      {base !== undefined && (
        <NewBranchDialog
          repo={list}
          initialBase={base}
          onClose={() => setBase(undefined)}
          onCreate={create}
        />
      )}
    </>
  );
}

interface BranchChoiceProps {
  readonly list: BranchList;
  readonly onSwitch: (branch: string) => void;
  readonly onCreate: (base: string | null) => void;
}

/** Drawn only while its popover is open: the search begins anew each time. */
function BranchChoice({ list, onSwitch, onCreate }: BranchChoiceProps) {
  const t = useT();
  const [query, setQuery] = useState('');
  const found = branchesNamed(list.branches, query);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of its controls
    <div
      className="task-popover-choice"
      onKeyDown={event => moveAmongRows(event, 'input, .task-popover-row')}
    >
      <PopoverSearchField
        label={t('git.branch.search')}
        query={query}
        onQuery={setQuery}
        onFirstResult={() => found[0] && onSwitch(found[0])}
      />
      <h2 className="task-popover-title">{t('git.branch.list')}</h2>
      {found.length > 0 ? (
        <div role="menu" aria-label={t('git.branch.list')} className="task-popover-list">
          {found.map(branch => (
            <div key={branch} role="none" className="git-branches-row">
              <button
                type="button"
                role="menuitemradio"
                aria-checked={branch === list.current}
                className="task-popover-row"
                title={branch}
                onClick={() => onSwitch(branch)}
              >
                <Icon name="gitBranch" />
                <span className="task-popover-name">{branch}</span>
                {branch === list.current && <Icon name="check" className="git-branches-check" />}
              </button>
              <IconButton
                icon="plus"
                size="xs"
                label={t('git.branch.createFrom', { branch })}
                onClick={() => onCreate(branch)}
              />
            </div>
          ))}
        </div>
      ) : (
        <p className="task-popover-hint" role="status">
          {t('git.branch.none')}
        </p>
      )}
      <div className="task-popover-section">
        <button type="button" className="task-popover-row" onClick={() => onCreate(null)}>
          <Icon name="plus" /> {t('git.branch.create')}
        </button>
      </div>
    </div>
  );
}
