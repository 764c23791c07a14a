/** Keeps which one of several popovers is open, and the element at which each of them stands. */
import { type RefObject, useState } from 'react';

type Anchor = RefObject<HTMLButtonElement | null>;

/** What ties a chip to its popover. */
export interface ChipBinding {
  readonly ref: Anchor;
  readonly 'aria-haspopup': 'dialog';
  readonly 'aria-expanded': boolean;
  onClick(): void;
}

export interface PopoverAnchors<Id extends string> {
  setOpen(id: Id): void;
  close(): void;
  /** What the popover itself needs to know. */
  popover(id: Id): { readonly open: boolean; readonly anchor: Anchor; onClose(): void };
  chip(id: Id): ChipBinding;
}

export function usePopoverAnchors<Id extends string>(): PopoverAnchors<Id> {
  const [open, setOpen] = useState<Id | null>(null);
  const [anchors] = useState(() => new Map<Id, Anchor>());

  function anchor(id: Id): Anchor {
    const known = anchors.get(id) ?? { current: null };
    anchors.set(id, known);
    return known;
  }

  const close = () => setOpen(null);

  return {
    setOpen,
    close,
    popover: id => ({ open: open === id, anchor: anchor(id), onClose: close }),
    chip: id => ({
      ref: anchor(id),
      'aria-haspopup': 'dialog',
      'aria-expanded': open === id,
      onClick: () => setOpen(now => (now === id ? null : id)),
    }),
  };
}
