import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import { moveFocusInOverlay } from './overlays/overlay-stack.ts';
import { usePopoverPosition } from './overlays/popover-position.ts';
import { nextEnabled, startingWith } from './select-moves.ts';
import './field.css';
import './overlays/floating.css';
import './overlays/menu.css';
import './select.css';

export interface SelectOption<Value extends string> {
  readonly value: Value;
  readonly label: string;
  readonly icon?: IconName;
  readonly hint?: ReactNode;
  readonly disabled?: boolean;
}

interface SelectProps<Value extends string> {
  readonly value: Value | null;
  readonly options: readonly SelectOption<Value>[];
  readonly onChange: (value: Value) => void;
  readonly label: string;
  readonly visibleLabel?: boolean;
  readonly id?: string | undefined;
  readonly className?: string | undefined;
  readonly disabled?: boolean;
  readonly placeholder?: string;
}

export function Select<Value extends string>({
  value,
  options,
  onChange,
  label,
  visibleLabel = false,
  id,
  className,
  disabled = false,
  placeholder = '—',
}: SelectProps<Value>) {
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const listId = useId();
  const [open, setOpen] = useState(false);
  const [activeValue, setActiveValue] = useState<Value>();
  if (disabled && open) setOpen(false);

  const position = usePopoverPosition(open, list, trigger, { matchWidth: true });
  const isVisible = open && position.visibility === 'visible';
  const selected = options.find(option => option.value === value);
  const active = options.findIndex(option => option.value === activeValue && !option.disabled);

  useEffect(() => {
    if (isVisible) list.current?.focus({ preventScroll: true });
  }, [isVisible]);

  useLayoutEffect(() => {
    if (isVisible) list.current?.children[active]?.scrollIntoView({ block: 'nearest' });
  }, [isVisible, active]);

  useEffect(() => {
    if (!open) return;
    const closeFromOutside = ({ target }: MouseEvent) => {
      const isInside = [list, trigger].some(({ current }) => current?.contains(target as Node));
      if (!isInside) setOpen(false);
    };
    document.addEventListener('mousedown', closeFromOutside, true);
    return () => document.removeEventListener('mousedown', closeFromOutside, true);
  }, [open]);

  const activate = (index: number) => setActiveValue(options[index]?.value);

  const openList = () => {
    activate(
      selected && !selected.disabled ? options.indexOf(selected) : nextEnabled(options, -1, 1),
    );
    setOpen(true);
  };

  const close = () => {
    setOpen(false);
    trigger.current?.focus({ preventScroll: true });
  };

  const choose = (option: SelectOption<Value> | undefined) => {
    if (!option || option.disabled) return;
    if (option.value !== value) onChange(option.value);
    close();
  };

  const onTriggerKey = (event: KeyboardEvent) => {
    if (open || !OPENING_KEYS.has(event.key)) return;
    event.preventDefault();
    openList();
  };

  const onListKey = (event: KeyboardEvent) => {
    const { key } = event;
    if (key === 'Tab') {
      const element = trigger.current;
      if (element && moveFocusInOverlay(element, event.shiftKey)) {
        event.preventDefault();
        setOpen(false);
      } else {
        close();
      }
      return;
    }
    const act = {
      ArrowDown: () => activate(nextEnabled(options, active, 1)),
      ArrowUp: () => activate(nextEnabled(options, active, -1)),
      Home: () => activate(nextEnabled(options, -1, 1)),
      End: () => activate(nextEnabled(options, options.length, -1)),
      Enter: () => choose(options[active]),
      ' ': () => choose(options[active]),
      // Only the list closes: what lies under it stays open.
      Escape: () => {
        event.stopPropagation();
        close();
      },
    }[key];
    if (act) {
      event.preventDefault();
      act();
    } else if (key.length === 1 && !event.ctrlKey && !event.metaKey) {
      const found = startingWith(options, key, active);
      if (found >= 0) activate(found);
    }
  };

  return (
    <>
      {visibleLabel && <span className="setting-label">{label}</span>}
      <button
        ref={trigger}
        type="button"
        role="combobox"
        id={id}
        className={classNames('input', 'select-trigger', open && 'is-open', className)}
        aria-label={label}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        disabled={disabled}
        onClick={() => (open ? close() : openList())}
        onKeyDown={onTriggerKey}
      >
        {selected?.icon && <Icon name={selected.icon} />}
        <span className="select-value">{selected?.label ?? placeholder}</span>
        <Icon name="chevronDown" className="select-caret" />
      </button>
      {open &&
        createPortal(
          <div
            ref={list}
            id={listId}
            role="listbox"
            aria-label={label}
            aria-activedescendant={active >= 0 ? `${listId}-${active}` : undefined}
            tabIndex={-1}
            data-overlay-child=""
            className="menu select-list"
            style={position}
            onKeyDown={onListKey}
          >
            {options.map((option, index) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the focus and hears the keys
              // biome-ignore lint/a11y/useFocusableInteractive: likewise
              <div
                key={option.value}
                id={`${listId}-${index}`}
                data-index={index}
                role="option"
                aria-selected={option === selected}
                aria-disabled={option.disabled || undefined}
                className={classNames(
                  'menu-item',
                  'select-option',
                  index === active && 'is-active',
                  option.disabled && 'is-disabled',
                )}
                onPointerMove={() => {
                  if (!option.disabled && index !== active) activate(index);
                }}
                onClick={() => choose(option)}
              >
                {option.icon && <Icon name={option.icon} />}
                <span className="menu-label">
                  {option.label}
                  {option.hint && <span className="select-option-hint">{option.hint}</span>}
                </span>
                {option === selected ? (
                  <Icon name="check" className="select-check" />
                ) : (
                  <span className="select-check" />
                )}
              </div>
            ))}
          </div>,
          document.body,
        )}
    </>
  );
}

const OPENING_KEYS: ReadonlySet<string> = new Set(['ArrowDown', 'ArrowUp', 'Enter', ' ']);
