/** A choice among a few explained answers. The arrow keys only move: choosing has consequences. */
import { type ComponentProps, Fragment } from 'react';
import { OptionCard } from '../kit/option-card.tsx';
import { moveAmongRows } from './move-among-rows.ts';
import './option-group.css';

export interface Option<Value>
  extends Pick<
    ComponentProps<typeof OptionCard>,
    'icon' | 'title' | 'desc' | 'badge' | 'disabled'
  > {
  readonly value: Value;
  /** Stands below the card, where its text can be selected. */
  readonly note?: string | undefined;
}

interface OptionGroupProps<Value> {
  readonly label: string;
  readonly options: readonly Option<Value>[];
  readonly value: Value;
  readonly onChoose: (value: Value) => void;
}

export function OptionGroup<Value extends string>(props: OptionGroupProps<Value>) {
  const { label, options, value: chosen, onChoose } = props;
  const enabled = options.filter(({ disabled }) => !disabled).map(({ value }) => value);
  const tabStop = enabled.includes(chosen) ? chosen : enabled[0];
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className="option-group"
      onKeyDown={event => moveAmongRows(event, '[role="radio"]:enabled')}
    >
      {options.map(({ value, note, ...card }) => (
        <Fragment key={value}>
          <OptionCard
            {...card}
            on={value === chosen}
            tabIndex={value === tabStop ? 0 : -1}
            onClick={() => onChoose(value)}
          />
          {note && <p className="option-note">{note}</p>}
        </Fragment>
      ))}
    </div>
  );
}
