import type { ClipboardEvent } from 'react';

export interface Place {
  readonly node: Node;
  readonly offset: number;
}

/** Finds the offset of a selection's end that lies between the drawn pieces of text. */
export type FindOffset = (place: Place, edge: 'start' | 'end') => number | undefined;

const PIECE = '[data-text-start]';

/**
 * Puts the selected part of the text on the clipboard, whatever of it is drawn. Pieces of text tell by
 * "data-text-start" where they begin; what they count from is the base offset.
 */
export function copySelectionAsSource(
  event: ClipboardEvent<Element>,
  text: string | (() => string),
  baseOffset = 0,
  findOffset: FindOffset = () => undefined,
): void {
  const selection = getSelection();
  if (event.defaultPrevented || !selection || selection.isCollapsed) return;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const offsetOf = (place: Place, edge: 'start' | 'end') =>
    offsetInPiece(place, event.currentTarget) ?? findOffset(place, edge);
  const from = offsetOf({ node: startContainer, offset: startOffset }, 'start');
  const to = offsetOf({ node: endContainer, offset: endOffset }, 'end');
  if (from === undefined || to === undefined) return;
  const whole = typeof text === 'string' ? text : text();
  event.clipboardData.setData('text/plain', whole.slice(from - baseOffset, to - baseOffset));
  event.preventDefault();
}

function offsetInPiece(place: Place, within: Element): number | undefined {
  const piece = pieceAround(place.node);
  return piece && within.contains(piece) ? startOf(piece) + textBefore(piece, place) : undefined;
}

export function pieceAround(node: Node): Element | null {
  const element = node instanceof Element ? node : node.parentElement;
  return element?.closest(PIECE) ?? null;
}

/** How much text stands in the element in front of the place. */
export function textBefore(element: Element, { node, offset }: Place): number {
  const range = document.createRange();
  range.setStart(element, 0);
  range.setEnd(node, offset);
  return range.toString().length;
}

/** Where the last piece of text in front of the place ends. Nothing when no piece is drawn there. */
export function endOfPieceBefore(element: Element, { node, offset }: Place): number | undefined {
  const range = document.createRange();
  range.setStart(element, 0);
  range.setEnd(node, offset);
  const piece = [...element.querySelectorAll(PIECE)].findLast(
    one => range.comparePoint(one, one.childNodes.length) === 0,
  );
  return piece && startOf(piece) + (piece.textContent?.length ?? 0);
}

function startOf(piece: Element): number {
  return Number(piece.getAttribute('data-text-start'));
}
