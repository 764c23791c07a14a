import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { rowAfterKey } from '../../kit/tree/tree-rows.ts';

interface TreeRegionProps {
  readonly label: string;
  /** Its rows are buttons with the role "treeitem", their level, and whether they are open or selected. */
  readonly children: ReactNode;
}

/** Gives a short tree one tab stop, and moves the focus among its rows by the arrow keys. */
export function TreeRegion({ label, children }: TreeRegionProps) {
  const tree = useRef<HTMLDivElement>(null);
  const focused = useRef<HTMLElement>(null);

  useEffect(() => {
    const element = tree.current;
    if (!element) return;
    const keepTabStop = () => {
      const rows = rowsOf(element);
      const selected = rows.find(row => row.ariaSelected === 'true');
      const kept = focused.current && rows.includes(focused.current) ? focused.current : undefined;
      const stop = kept ?? selected ?? rows[0];
      for (const row of rows) row.tabIndex = row === stop ? 0 : -1;
    };
    keepTabStop();
    const changes = new MutationObserver(keepTabStop);
    changes.observe(element, {
      childList: true,
      subtree: true,
      attributes: true,
      attributeFilter: ['aria-selected'],
    });
    const onFocus = ({ target }: FocusEvent) => {
      const row = target instanceof HTMLElement && target.closest<HTMLElement>('[role="treeitem"]');
      if (!row) return;
      focused.current = row;
      keepTabStop();
    };
    element.addEventListener('focusin', onFocus);
    return () => {
      changes.disconnect();
      element.removeEventListener('focusin', onFocus);
    };
  }, []);

  return (
    <div ref={tree} role="tree" aria-label={label} onKeyDown={treeKeyNavigation}>
      {children}
    </div>
  );
}

/** Enter and Space are the rows' own: they are buttons. */
function treeKeyNavigation(event: KeyboardEvent<HTMLElement>): void {
  const { altKey, ctrlKey, metaKey, shiftKey } = event;
  if (event.defaultPrevented || altKey || ctrlKey || metaKey || shiftKey) return;
  if (event.key === 'Enter' || event.key === ' ') return;
  const elements = rowsOf(event.currentTarget);
  const rows = elements.map((element, index) => ({
    key: String(index),
    level: Number(element.ariaLevel),
    open: element.ariaExpanded === null ? undefined : element.ariaExpanded === 'true',
  }));
  const index = elements.indexOf(event.target as HTMLElement);
  const next = rowAfterKey(event.key, rows, index);
  const element = next && elements[Number(next.key)];
  if (!element) return;
  event.preventDefault();
  if (next !== rows[index]) element.focus();
  else if (event.key.startsWith('Arrow')) element.click();
}

function rowsOf(tree: HTMLElement): readonly HTMLElement[] {
  return [...tree.querySelectorAll<HTMLElement>('[role="treeitem"]')];
}
