/** Asks to which project chats shall belong. A press on an answer is the answer. */
import type { KeyboardEvent } from 'react';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { OptionCard } from '../kit/option-card.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { focusablesOf, focusedIndex } from '../kit/overlays/focusables.ts';
import { useProjects } from './use-projects.ts';
import './move-to-project-dialog.css';

interface MoveToProjectDialogProps {
  /** Null for no project; absent when the chats have different ones. */
  readonly current?: string | null;
  readonly onPick: (key: string | null, name: string | null) => void;
  readonly onClose: () => void;
}

export function MoveToProjectDialog({ current, onPick, onClose }: MoveToProjectDialogProps) {
  const t = useT();
  const projects = useProjects(useStore(state => state.chats)).filter(({ remote }) => !remote);
  return (
    <Dialog open size="sm" title={t('chats.moveTitle')} onClose={onClose}>
      <div
        ref={markCurrent}
        role="radiogroup"
        aria-label={t('chats.moveTitle')}
        className="move-to-project"
        onKeyDown={moveAmongOptions}
      >
        {projects.map(({ path, name, named, folders }) => (
          <OptionCard
            key={path}
            icon="folder"
            title={name}
            desc={named ? folders?.[0]?.path : path}
            on={current === path}
            onClick={() => onPick(path, name)}
          />
        ))}
        <OptionCard
          icon="x"
          title={t('chats.noProject')}
          on={current === null}
          onClick={() => onPick(null, null)}
        />
      </div>
    </Dialog>
  );
}

/** The keyboard begins at the present answer. */
function markCurrent(group: HTMLElement | null): void {
  const option = group?.querySelector('[aria-checked="true"]') ?? group?.firstElementChild;
  option?.setAttribute('data-autofocus', '');
}

/** The arrows only move: choosing would close the dialog. */
function moveAmongOptions(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step === undefined) return;
  event.preventDefault();
  const options = focusablesOf(event.currentTarget);
  options.at((focusedIndex(options) + step) % options.length)?.focus();
}
