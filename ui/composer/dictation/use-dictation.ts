import { type RefObject, useEffect, useRef, useState } from 'react';
import { isDictationShortcut } from '../../../src/application/composer/dictation-sound.ts';
import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { type DictationEngine, DictationRun } from './dictation-run.ts';
import { type DictationError, speechRecognitionClass } from './speech-recognition.ts';

export interface Dictation {
  /** Null while nothing is dictated. */
  readonly run: DictationRun | null;
  readonly error: DictationError | null;
  start(): void;
  /** Without `keep` the draft is again what it was before. */
  stop(keep: boolean): void;
  toggle(): void;
  dismissError(): void;
}

interface DictationSources {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  /** Learns how loud the user speaks, as the style variable "--dictation-level". */
  readonly box: RefObject<HTMLElement | null>;
  readonly draftKey: string;
}

/** Null where nobody can understand speech. */
export function useDictation({ field, box, draftKey }: DictationSources): Dictation | null {
  const t = useT();
  const { drafts, window: ownWindow } = useApp();
  const capabilities = useCapabilities();
  const engine = engineOf(capabilities.dictation);
  const mac = capabilities.clientPlatform === 'darwin';
  const current = useRef<DictationRun>(null);
  const [run, setRun] = useState<DictationRun | null>(null);
  const [error, setError] = useState<DictationError | null>(null);

  const focusEnd = () => {
    const end = field.current?.value.length ?? 0;
    field.current?.focus();
    field.current?.setSelectionRange(end, end);
  };

  function start() {
    if (!engine || current.current || field.current?.matches(':disabled')) return;
    focusEnd();
    const started = new DictationRun({
      engine,
      locale: uiLocale(t.language),
      read: () => drafts.get(draftKey).text,
      write: text => drafts.set(draftKey, { text }),
      showLevel: level => box.current?.style.setProperty('--dictation-level', level.toFixed(3)),
      switchSystemDictation: on => {
        // There the system goes on typing into a field that has the focus.
        if (!on && mac) field.current?.blur();
        return ownWindow.dictate(on);
      },
      ended: failure => {
        current.current = null;
        setRun(null);
        setError(failure);
        requestAnimationFrame(focusEnd);
      },
    });
    current.current = started;
    setError(null);
    setRun(started);
    started.start();
  }

  const stop = (keep: boolean) => current.current?.finish(keep);
  const toggle = () => (current.current ? stop(true) : start());

  useWindowKeys(event => {
    if (isDictationShortcut(event, mac)) {
      event.preventDefault();
      if (!event.repeat) toggle();
    } else if (event.key === 'Escape' && !event.defaultPrevented && current.current) {
      event.preventDefault();
      stop(false);
    }
  }, engine !== null);
  // What was said so far stays in the draft of the task that the user has left.
  useEffect(() => () => current.current?.finish(true), []);

  return engine && { run, error, start, stop, toggle, dismissError: () => setError(null) };
}

function engineOf(dictation: DictationEngine | null): DictationEngine | null {
  return dictation === 'browser' && !speechRecognitionClass() ? null : dictation;
}
