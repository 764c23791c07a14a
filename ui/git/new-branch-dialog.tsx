/** Names a new branch and chooses where it starts; the folder then goes on at that branch. */
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { branchNameProblem } from '../../src/domain/files/workspace-names.ts';
import type { BranchList } from '../../src/domain/git/repository-changes.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { TextField } from '../kit/text-field.tsx';
import { moveAmongRows } from '../tasks/move-among-rows.ts';
import { PopoverSearchField } from '../tasks/popover-search-field.tsx';
import { TaskPopover } from '../tasks/task-popover.tsx';
import { branchesNamed } from './branches-named.ts';
import './new-branch-dialog.css';

const NAME_MAX = 200;

interface NewBranchDialogProps {
  readonly repo: BranchList;
  /** Null: where the folder is now, with its open changes. */
  readonly initialBase: string | null;
  readonly onClose: () => void;
  /** Answers what went wrong, or null. */
  readonly onCreate: (name: string, base: string | null) => Promise<string | null>;
}

export function NewBranchDialog({ repo, initialBase, onClose, onCreate }: NewBranchDialogProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  const [base, setBase] = useState(initialBase);
  const [creating, setCreating] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const name = typed.trim();
  const problem = branchNameProblem(name);
  const exists = repo.branches.includes(name);
  const canCreate = problem === null && !exists && !creating;

  const create = async () => {
    if (!canCreate) return;
    setCreating(true);
    const failed = await onCreate(name, base);
    setCreating(false);
    setFailure(failed);
    if (failed === null) onClose();
  };
  const createOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // The key would go on to press the button that gets the focus back.
    event.preventDefault();
    create();
  };
  const nameError = problem && name !== '' ? 'git.branch.invalid' : 'git.branch.exists';

  return (
    <Dialog
      open
      size="sm"
      title={t('git.branch.createTitle')}
      description={t('git.branch.createText')}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            busy={creating}
            disabled={problem !== null || exists}
            onClick={create}
          >
            {t('git.branch.createConfirm')}
          </Button>
        </>
      }
    >
      <TextField
        label={t('git.branch.name')}
        placeholder={t('git.branch.namePlaceholder')}
        error={(problem && name !== '') || exists ? t(nameError) : undefined}
        value={typed}
        maxLength={NAME_MAX}
        spellCheck={false}
        data-autofocus=""
        onChange={event => {
          setTyped(event.target.value);
          setFailure(null);
        }}
        onKeyDown={createOnEnter}
      />
      <BaseField
        repo={repo}
        base={base}
        onChoose={chosen => {
          setBase(chosen);
          setFailure(null);
        }}
      />
      {failure === null ? (
        <p className="field-hint">
          {base === null ? t('git.branch.baseHere') : t('git.branch.baseOther', { branch: base })}
        </p>
      ) : (
        <p className="field-error" role="alert">
          <Icon name="alertCircle" size={14} /> {failure}
        </p>
      )}
    </Dialog>
  );
}

interface BaseFieldProps {
  readonly repo: BranchList;
  readonly base: string | null;
  readonly onChoose: (base: string | null) => void;
}

function BaseField({ repo, base, onChoose }: BaseFieldProps) {
  const t = useT();
  const id = useId();
  const field = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <div className="field new-branch-base">
      <label className="field-label" id={id} htmlFor={`${id}-button`}>
        {t('git.branch.base')}
      </label>
      <button
        ref={field}
        id={`${id}-button`}
        type="button"
        className="input new-branch-base-button"
        aria-labelledby={`${id} ${id}-value`}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Icon name="gitBranch" />
        <span id={`${id}-value`} className="new-branch-base-value">
          <BaseName repo={repo} base={base} />
        </span>
        <Icon name="chevronDown" />
      </button>
      <TaskPopover
        open={open}
        onClose={close}
        anchor={field}
        placement="bottom"
        width={field.current?.offsetWidth}
        label={t('git.branch.base')}
        searched
      >
        <BaseChoice
          repo={repo}
          base={base}
          onChoose={chosen => {
            close();
            onChoose(chosen);
          }}
        />
      </TaskPopover>
    </div>
  );
}

function BaseChoice({ repo, base, onChoose }: BaseFieldProps) {
  const t = useT();
  const [query, setQuery] = useState('');
  const others = repo.branches.filter(branch => branch !== repo.current);
  const here = branchesNamed([presentState(repo)], query).map(() => null);
  const found = [...here, ...branchesNamed(others, query)];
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
        onFirstResult={() => found[0] !== undefined && onChoose(found[0])}
      />
      {found.length > 0 ? (
        <div role="listbox" aria-label={t('git.branch.base')} className="task-popover-list">
          {found.map(branch => (
            <button
              key={branch ?? ''}
              type="button"
              role="option"
              aria-selected={branch === base}
              className="task-popover-row"
              onClick={() => onChoose(branch)}
            >
              <Icon name="gitBranch" />
              <BaseName repo={repo} base={branch} />
              {branch === base && <Icon name="check" className="git-branches-check" />}
            </button>
          ))}
        </div>
      ) : (
        <p className="task-popover-hint" role="status">
          {t('git.branch.none')}
        </p>
      )}
    </div>
  );
}

function BaseName({ repo, base }: Pick<BaseFieldProps, 'repo' | 'base'>) {
  const t = useT();
  return (
    <>
      <span className="task-popover-name">{base ?? presentState(repo)}</span>
      {base === null && <span className="new-branch-current">{t('git.branch.current')}</span>}
    </>
  );
}

function presentState({ current, head }: BranchList): string {
  return current ?? (head ? `HEAD (${head})` : 'HEAD');
}
