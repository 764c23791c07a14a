/** Asks before unsaved edits are lost. Only the very edits that were asked about are discarded. */
import { type ReactNode, useState } from 'react';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { FileDraftStore } from '../../../src/application/workspace/file-draft-store.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { useFileDraftStore } from './use-file-drafts.ts';

/** "discard" loses the edits at once; in the others the action discards those whose file it changed. */
type DiscardMode = 'discard' | 'mutation' | 'replace';

interface DiscardTexts {
  readonly title: TextKey;
  readonly confirm: TextKey;
  readonly hint: TextKey;
}

const DISCARD_DIALOGS: Readonly<Record<DiscardMode, DiscardTexts>> = {
  discard: {
    title: 'files.discardTitle',
    confirm: 'files.discard',
    hint: 'files.discardHint',
  },
  mutation: {
    title: 'files.changeDraftTitle',
    confirm: 'files.changeDraftConfirm',
    hint: 'files.changeDraftHint',
  },
  replace: {
    title: 'files.search.replaceDraftTitle',
    confirm: 'files.search.replaceDraftConfirm',
    hint: 'files.search.replaceDraftHint',
  },
};

/** Discards the edits of these files, or of all, unless they have changed since the user was asked. */
export type ClearConfirmed = (paths?: readonly string[]) => void;

export interface CapturedDrafts {
  /** Of the files that have unsaved edits. */
  readonly names: readonly string[];
  readonly clearConfirmed: ClearConfirmed;
}

export interface DiscardGuard {
  capture(paths: readonly string[]): CapturedDrafts;
  /** Runs the action once nothing is lost by it, or the user has agreed. */
  guard(
    paths: readonly string[],
    action: (clearConfirmed: ClearConfirmed) => void,
    mode?: DiscardMode,
  ): void;
  /** The question, to be drawn by the view that asks it. */
  readonly element: ReactNode;
}

interface Question {
  readonly captured: CapturedDrafts;
  readonly action: (clearConfirmed: ClearConfirmed) => void;
  readonly mode: DiscardMode;
}

export function useDiscardGuard(): DiscardGuard {
  const store = useFileDraftStore();
  const [question, ask] = useState<Question | null>(null);
  return {
    capture: paths => captureDrafts(store, paths),
    guard(paths, action, mode = 'discard') {
      const captured = captureDrafts(store, paths);
      if (captured.names.length > 0) ask({ captured, action, mode });
      else action(captured.clearConfirmed);
    },
    element: question && <DiscardQuestion question={question} onClose={() => ask(null)} />,
  };
}

function captureDrafts(store: FileDraftStore, paths: readonly string[]): CapturedDrafts {
  const captured = new Map(
    paths.flatMap(path => {
      const draft = store.get(path);
      return draft ? [[path, draft] as const] : [];
    }),
  );
  return {
    names: [...captured.keys()].map(lastSegment),
    clearConfirmed(cleared = [...captured.keys()]) {
      for (const path of cleared) {
        const draft = captured.get(path);
        if (draft && store.get(path) === draft) store.set(path, null);
      }
    },
  };
}

interface DiscardQuestionProps {
  readonly question: Question;
  readonly onClose: () => void;
}

function DiscardQuestion({ question, onClose }: DiscardQuestionProps) {
  const t = useT();
  const { captured, action, mode } = question;
  const texts = DISCARD_DIALOGS[mode];
  return (
    <ConfirmDialog
      open
      title={t(texts.title)}
      confirmLabel={t(texts.confirm)}
      onCancel={onClose}
      onConfirm={() => {
        if (mode === 'discard') captured.clearConfirmed();
        onClose();
        action(captured.clearConfirmed);
      }}
    >
      {t(texts.hint, { name: captured.names.join(', ') })}
    </ConfirmDialog>
  );
}
