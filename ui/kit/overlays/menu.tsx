import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../class-names.ts';
import { Icon } from '../icon.tsx';
import type { IconName } from '../icon-paths.ts';
import { BY_USER, focusablesOf, focusedIndex, takesFocus } from './focusables.ts';
import { useOutsidePress } from './outside-press.ts';
import type { Align, Placement, Point } from './placement.ts';
import { usePopoverPosition } from './popover-position.ts';
import { useOverlay } from './use-overlay.ts';
import './floating.css';
import './menu.css';

export interface MenuItem {
  readonly id: string;
  readonly label: ReactNode;
  readonly icon?: IconName | undefined;
  readonly description?: ReactNode;
  /** What stands at the end of the line, such as a shortcut. */
  readonly hint?: ReactNode;
  readonly danger?: boolean;
  readonly separatorBefore?: boolean;
  /** Names the items from this one to the next separator. */
  readonly heading?: string | undefined;
  /** Given, the item is one of a choice. */
  readonly checked?: boolean;
  readonly disabled?: boolean;
}

interface MenuProps {
  readonly open: boolean;
  readonly onClose: () => void;
  readonly anchor: RefObject<HTMLElement | null>;
  readonly items: readonly MenuItem[];
  readonly onSelect: (id: string) => void;
  readonly label: string;
  readonly align?: Align;
  readonly placement?: Placement;
  /** Where the pointer asked for the menu. */
  readonly at?: Point | null;
  /** Else it is as wide as its items need. */
  readonly width?: number;
}

export function Menu({
  open,
  onClose,
  anchor,
  items,
  onSelect,
  label,
  align = 'start',
  placement = 'bottom',
  at = null,
  width,
}: MenuProps) {
  const box = useRef<HTMLDivElement>(null);
  const position = usePopoverPosition(open, box, anchor, { align, placement, at });
  useOutsidePress(open, box, at ? null : anchor, onClose);
  if (!open) return null;
  return createPortal(
    <MenuList
      ref={box}
      onClose={onClose}
      label={label}
      style={{ ...position, width }}
      items={items}
      onSelect={onSelect}
      nested={Boolean(anchor.current?.closest('[role="dialog"], [role="menu"]'))}
    />,
    document.body,
  );
}

interface MenuListProps extends Pick<MenuProps, 'onClose' | 'label' | 'items' | 'onSelect'> {
  readonly ref: RefObject<HTMLDivElement | null>;
  readonly style: CSSProperties;
  /** Opened from inside another overlay, to which a press in the menu then belongs. */
  readonly nested: boolean;
}

function MenuList({ ref, onClose, label, style, items, onSelect, nested }: MenuListProps) {
  useOverlay(ref, onClose, style.visibility === 'visible');
  return (
    <div
      ref={ref}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      data-overlay-child={nested ? '' : undefined}
      className="menu"
      style={style}
      onKeyDown={moveAmongItems}
    >
      {items.map(item => (
        <div key={item.id} role="none" className={item.separatorBefore ? 'menu-sep' : undefined}>
          {item.heading && <div className="menu-heading">{item.heading}</div>}
          <MenuItemButton
            item={item}
            onPress={() => {
              onSelect(item.id);
              onClose();
            }}
          />
        </div>
      ))}
    </div>
  );
}

function MenuItemButton({
  item,
  onPress,
}: {
  readonly item: MenuItem;
  readonly onPress: () => void;
}) {
  const { icon, label, description, hint, danger, disabled, checked } = item;
  return (
    <button
      type="button"
      {...(checked === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemradio', 'aria-checked': checked })}
      disabled={disabled}
      className={classNames(
        'menu-item',
        danger && 'is-danger',
        Boolean(description) && 'is-described',
      )}
      onClick={onPress}
    >
      {icon ? <Icon name={icon} /> : <span className="menu-icon-gap" />}
      <span className="menu-label">
        {label}
        {description && <span className="menu-desc">{description}</span>}
      </span>
      {hint && <span className="menu-hint">{hint}</span>}
      {checked && <Icon name="check" />}
    </button>
  );
}

function moveAmongItems(event: KeyboardEvent<HTMLElement>): void {
  const items = focusablesOf(event.currentTarget);
  const focused = focusedIndex(items);
  const next = {
    ArrowDown: (focused + 1) % items.length,
    ArrowUp: focused > 0 ? focused - 1 : -1,
    Home: 0,
    End: -1,
  }[event.key];
  if (next === undefined || event.defaultPrevented) return;
  event.preventDefault();
  takesFocus(items.at(next), BY_USER);
}
