import type { ReactNode } from 'react';
import { usePluralForm, useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { useScopedState } from '../scoped-state.tsx';
import './output-frame.css';

export const OUTPUT_PREVIEW_LINES = 12;

export interface Fold {
  /** How many lines are kept out of sight. */
  readonly hidden: number;
  showAll(): void;
}

/** Shows no more than `limit` of so many lines until the user asks for all. */
export function useFold(key: string, lines: number, limit: number): Fold {
  const [all, setAll] = useScopedState(key, false);
  return { hidden: all ? 0 : Math.max(0, lines - limit), showAll: () => setAll(true) };
}

interface OutputFrameProps {
  readonly fold?: Fold;
  readonly copyText?: string;
  readonly note?: string | undefined;
  readonly failed?: boolean;
  /** The lines reach from edge to edge and keep their own distance. */
  readonly numbered?: boolean;
  readonly children: ReactNode;
}

/** The box around what a program was told, has printed or has changed. */
export function OutputFrame({
  fold,
  copyText,
  note,
  failed,
  numbered,
  children,
}: OutputFrameProps) {
  const t = useT();
  const pluralForm = usePluralForm();
  const count = fold?.hidden ?? 0;
  return (
    <div className={classNames('output-frame', failed && 'is-failed')}>
      <div className={classNames('output-frame-text', numbered && 'is-numbered')}>{children}</div>
      {(count > 0 || note) && (
        <div className="output-frame-foot">
          {count > 0 && (
            <Button variant="text" size="sm" onClick={fold?.showAll}>
              {t('common.showAll')} · {t(`chat.step.linesHidden.${pluralForm(count)}`, { count })}
            </Button>
          )}
          {note && <span className="selectable">{note}</span>}
        </div>
      )}
      {copyText !== undefined && (
        <div className="output-frame-copy">
          <CopyButton text={copyText} />
        </div>
      )}
    </div>
  );
}
