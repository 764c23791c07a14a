/** Stands in place of the task's settings while the user speaks. */
import { useEffect, useRef, useState } from 'react';
import { formatElapsed } from '../../../src/application/composer/dictation-sound.ts';
import { useInterval } from '../../app/use-interval.ts';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { Kbd } from '../../kit/kbd.tsx';
import { drawDictationBars } from './dictation-bars.ts';
import type { DictationRun } from './dictation-run.ts';
import './dictation-strip.css';

interface DictationStripProps {
  readonly run: DictationRun;
  readonly onCancel: () => void;
}

export function DictationStrip({ run, onCancel }: DictationStripProps) {
  const t = useT();
  const [now, setNow] = useState(run.startedAt);
  useInterval(() => setNow(Date.now()), 250);
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds nothing to fill in
    <div className="dictation-strip" role="group" aria-label={t('composer.dictation.recording')}>
      <IconButton
        icon="x"
        size="xs"
        label={`${t('composer.dictation.cancel')} (Esc)`}
        onMouseDown={event => event.preventDefault()}
        onClick={onCancel}
      />
      <span className="dictation-dot" />
      <span className="dictation-time">{formatElapsed(now - run.startedAt)}</span>
      <DictationBars run={run} />
      <span className="dictation-keys">
        <Kbd>Esc</Kbd> {t('composer.dictation.cancelShort')} · <Kbd>↵</Kbd>{' '}
        {t('composer.dictation.done')}
      </span>
      <span className="sr-only" role="status">
        {t('composer.dictation.recording')}
      </span>
    </div>
  );
}

/** Drawn at every frame, without React. */
function DictationBars({ run }: { readonly run: DictationRun }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const element = canvas.current;
    const context = element?.getContext('2d');
    if (!element || !context) return;
    let frame = 0;
    const draw = () => {
      drawDictationBars(element, context, run.levels);
      frame = requestAnimationFrame(draw);
    };
    draw();
    return () => cancelAnimationFrame(frame);
  }, [run]);
  return <canvas ref={canvas} className="dictation-bars" />;
}
