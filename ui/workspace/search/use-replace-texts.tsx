import { type ReactNode, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import {
  type ReplacedAcrossRoots,
  type Replacement,
  replaceAcrossRoots,
} from '../../../src/application/workspace/search/replace-across-roots.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { type ClearConfirmed, useDiscardGuard } from '../drafts/use-discard-guard.tsx';

interface ReplaceTexts {
  readonly replacing: boolean;
  /** Asks first where files have unsaved edits; `onBegin` is called once nothing is left to ask. */
  replace(replacement: Replacement, onBegin?: () => void): void;
  /** The question, to be drawn by the pane. */
  readonly question: ReactNode;
}

export function useReplaceTexts(onReplaced: () => void): ReplaceTexts {
  const t = useT();
  const { ports, toasts, capabilities } = useApp();
  const { guard, element } = useDiscardGuard();
  const [replacing, setReplacing] = useState(false);

  const replaceNow = async (replacement: Replacement, clearConfirmed: ClearConfirmed) => {
    setReplacing(true);
    const done = await replaceAcrossRoots(
      ports.workspace,
      replacement,
      capabilities.executionPlatform,
    );
    if (done.confirmed.length > 0) clearConfirmed(done.confirmed);
    const isComplete = done.errors.length === 0 && done.failedFiles === 0;
    const text = outcomeText(t, done);
    if (text !== '') toasts.toast(text, isComplete ? 'info' : 'error');
    setReplacing(false);
    onReplaced();
  };

  return {
    replacing,
    replace(replacement, onBegin) {
      if (replacing || replacement.files.length === 0) return;
      const paths = replacement.files.map(({ path }) => path);
      guard(
        paths,
        clearConfirmed => {
          onBegin?.();
          void replaceNow(replacement, clearConfirmed);
        },
        'replace',
      );
    },
    question: element,
  };
}

/** In one notice: of several, only the last would be seen. */
function outcomeText(t: Translator, done: ReplacedAcrossRoots): string {
  const { replacements, files, failedFiles, errors } = done;
  return [
    ...errors.map(error => errorMessageText(t, error)),
    replacements > 0 && t('files.search.replaced', { count: replacements, files }),
    failedFiles > 0 && t('files.search.replaceFailed', { count: failedFiles }),
  ]
    .filter(Boolean)
    .join(' · ');
}
