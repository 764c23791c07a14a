/** The rules that can be changed, and put in another order with the pointer or the keyboard. */
import { type DragEvent, useLayoutEffect, useRef, useState } from 'react';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { Select } from '../kit/select.tsx';
import { RuleFacts } from './rule-facts.tsx';
import { actionOptions } from './rule-options.ts';

type Rules = readonly PermissionRule[];
type Press = 'up' | 'down' | 'remove';

interface OwnRulesProps {
  readonly rules: Rules;
  readonly onChange: (rules: Rules) => void;
  /** The last rule was removed, and the focus has no button left to go to. */
  readonly onEmptied: () => void;
}

export function OwnRules({ rules, onChange, onEmptied }: OwnRulesProps) {
  const t = useT();
  const list = useRef<HTMLUListElement>(null);
  const [dragged, setDragged] = useState<number | null>(null);
  const [over, setOver] = useState<number | null>(null);
  const focusPressed = usePressedFocus(list);

  const move = (from: number, to: number) => {
    const rule = rules[from];
    if (!rule || from === to || to < 0 || to >= rules.length) return;
    onChange(rules.toSpliced(from, 1).toSpliced(to, 0, rule));
  };
  const step = (from: number, by: 'up' | 'down') => {
    const to = from + (by === 'up' ? -1 : 1);
    move(from, to);
    focusPressed(to, by);
  };
  const remove = (index: number) => {
    onChange(rules.toSpliced(index, 1));
    if (rules.length === 1) onEmptied();
    else focusPressed(Math.min(index, rules.length - 2), 'remove');
  };
  const endDrag = () => {
    setDragged(null);
    setOver(null);
  };
  const beginDrag = (event: DragEvent<HTMLElement>, index: number) => {
    const row = event.currentTarget.closest('li');
    if (row) event.dataTransfer.setDragImage(row, 0, 0);
    event.dataTransfer.effectAllowed = 'move';
    setDragged(index);
  };

  return (
    <ul ref={list} className="rules-list">
      {rules.map((rule, index) => (
        <li
          key={index}
          className={classNames('rule', over === index && dragged !== index && 'is-over')}
          onDragOver={event => {
            if (dragged === null) return;
            event.preventDefault();
            if (over !== index) setOver(index);
          }}
          onDrop={event => {
            event.preventDefault();
            if (dragged !== null) move(dragged, index);
            endDrag();
          }}
        >
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons do the same */}
          <span
            className="rule-grip"
            title={t('rules.move')}
            draggable
            onDragStart={event => beginDrag(event, index)}
            onDragEnd={endDrag}
          >
            <Icon name="grip" />
          </span>
          <RuleFacts rule={rule} />
          <Select
            className="rule-action"
            label={t('rules.action')}
            options={actionOptions(t)}
            value={rule.action}
            onChange={action => onChange(rules.with(index, { ...rule, action }))}
          />
          <span className="rule-buttons">
            <IconButton
              icon="arrowUp"
              size="xs"
              label={t('rules.moveUp')}
              data-press="up"
              disabled={index === 0}
              onClick={() => step(index, 'up')}
            />
            <IconButton
              icon="arrowDown"
              size="xs"
              label={t('rules.moveDown')}
              data-press="down"
              disabled={index === rules.length - 1}
              onClick={() => step(index, 'down')}
            />
            <IconButton
              icon="x"
              size="xs"
              label={t('rules.remove', { pattern: rule.pattern })}
              data-press="remove"
              onClick={() => remove(index)}
            />
          </span>
        </li>
      ))}
    </ul>
  );
}

/** Keeps the focus on the button that was pressed, in the row where its rule or the next one is now. */
function usePressedFocus(list: React.RefObject<HTMLUListElement | null>) {
  const wanted = useRef<{ readonly index: number; readonly press: Press } | null>(null);
  useLayoutEffect(() => {
    if (!wanted.current) return;
    const { index, press } = wanted.current;
    wanted.current = null;
    const row = list.current?.children[index];
    const enabled = (selector: string) => row?.querySelector<HTMLElement>(`${selector}:enabled`);
    (enabled(`[data-press=${press}]`) ?? enabled('[data-press]'))?.focus();
  });
  return (index: number, press: Press) => {
    wanted.current = { index, press };
  };
}
