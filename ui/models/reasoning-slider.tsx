/** How hard the model thinks, on a rail with a stop for each level. */
import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import type { ReasoningEffort } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import './reasoning-slider.css';

const REASONING_SLIDER_KEYS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowLeft: at => at - 1,
  ArrowDown: at => at - 1,
  ArrowRight: at => at + 1,
  ArrowUp: at => at + 1,
  Home: () => 0,
  PageDown: () => 0,
  End: (_, last) => last,
  PageUp: (_, last) => last,
};

interface ReasoningSliderProps {
  readonly levels: readonly ReasoningEffort[];
  readonly value: ReasoningEffort;
  readonly onChange: (level: ReasoningEffort) => void;
}

export function ReasoningSlider({ levels, value, onChange }: ReasoningSliderProps) {
  const t = useT();
  /** Where on the rail the pointer is, from 0 to 1; null while nothing is dragged. */
  const [dragged, setDragged] = useState<number | null>(null);
  const last = levels.length - 1;
  const position =
    dragged === null ? Math.max(levels.indexOf(value), 0) : Math.round(dragged * last);
  const shown = t(`reasoning.${levels[position] ?? value}`);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a drag ends with what it began on
  useEffect(() => {
    const cancel = () => setDragged(null);
    window.addEventListener('blur', cancel);
    return () => {
      window.removeEventListener('blur', cancel);
      cancel();
    };
  }, [value, levels.join()]);

  const commit = (wanted: number) => {
    const level = levels[Math.min(Math.max(wanted, 0), last)];
    if (level !== undefined && level !== value) onChange(level);
  };
  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || last < 1) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setDragged(shareAt(event, levels.length));
  };
  const release = (event: PointerEvent<HTMLElement>) => {
    if (dragged === null) return;
    setDragged(null);
    commit(Math.round(shareAt(event, levels.length) * last));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const move = REASONING_SLIDER_KEYS[event.key];
    if (!move) return;
    event.preventDefault();
    if (dragged === null) commit(move(position, last));
  };

  return (
    <div className="task-popover-section">
      <h2 className="task-popover-title">{t('composer.reasoningLevel')}</h2>
      <div
        role="slider"
        tabIndex={0}
        aria-label={t('composer.reasoningLevel')}
        aria-valuemin={0}
        aria-valuemax={last}
        aria-valuenow={position}
        aria-valuetext={shown}
        className={classNames(
          'reasoning-slider',
          dragged !== null && 'is-dragged',
          position === last && 'is-max',
        )}
        style={{
          '--reasoning-share': dragged ?? position / Math.max(last, 1),
          '--reasoning-stops': levels.length,
        }}
        onPointerDown={press}
        onPointerMove={event => dragged !== null && setDragged(shareAt(event, levels.length))}
        onPointerUp={release}
        onPointerCancel={() => setDragged(null)}
        onKeyDown={onKeyDown}
      >
        <span className="reasoning-slider-rail" />
        {levels.map((level, index) => (
          <span
            key={level}
            className={classNames(
              'reasoning-slider-stop',
              index <= position && 'is-lit',
              index === position && 'is-shown',
            )}
          >
            {t(`reasoning.short.${level}`)}
          </span>
        ))}
      </div>
    </div>
  );
}

/** Every stop has an equal column: the rail runs from the middle of the first to that of the last. */
function shareAt({ currentTarget, clientX }: PointerEvent<HTMLElement>, stops: number): number {
  const { left, width } = currentTarget.getBoundingClientRect();
  const inset = width / stops / 2;
  return Math.min(Math.max((clientX - left - inset) / (width - 2 * inset), 0), 1);
}
