/** One menu for all rows of a list: at the pointer for a right click, else under the row's button. */
import { type MouseEvent, type ReactNode, useCallback, useEffect, useState } from 'react';
import { Menu, type MenuItem } from './menu.tsx';
import type { Point } from './placement.ts';

export interface RowAction extends MenuItem {
  run(): void;
}

export type OpenRowMenu<Subject> = (
  subject: Subject,
  event: MouseEvent<HTMLElement>,
  atPointer: boolean,
) => void;

interface Opened<Subject> {
  readonly subject: Subject;
  readonly anchor: { readonly current: HTMLElement };
  readonly at: Point | null;
}

/** `open` stays the same function. What opened the menu has "data-menu-open" meanwhile. */
export function useRowMenu<Subject>(
  label: string,
  actionsOf: (subject: Subject) => readonly RowAction[],
): { readonly open: OpenRowMenu<Subject>; readonly isOpen: boolean; readonly element: ReactNode } {
  const [opened, setOpened] = useState<Opened<Subject> | null>(null);

  const open = useCallback<OpenRowMenu<Subject>>((subject, event, atPointer) => {
    event.preventDefault();
    event.stopPropagation();
    const anchor = { current: event.currentTarget };
    const at = atPointer ? { x: event.clientX, y: event.clientY } : null;
    // A second press on the button closes its menu.
    setOpened(old =>
      !at && old?.anchor.current === anchor.current ? null : { subject, anchor, at },
    );
  }, []);

  useEffect(() => {
    const anchor = opened?.anchor.current;
    anchor?.setAttribute('data-menu-open', '');
    return () => anchor?.removeAttribute('data-menu-open');
  }, [opened]);

  if (!opened) return { open, isOpen: false, element: null };
  const actions = actionsOf(opened.subject);
  const element = (
    <Menu
      open
      label={label}
      anchor={opened.anchor}
      at={opened.at}
      align={opened.at ? 'start' : 'end'}
      items={actions}
      onSelect={id => actions.find(action => action.id === id)?.run()}
      onClose={() => setOpened(null)}
    />
  );
  return { open, isOpen: true, element };
}
