import { Component, createRef, type ReactNode } from 'react';
import { type Place, pieceAround, textBefore } from './copy-selection.ts';

interface TextPieceProps {
  /** Where the piece begins in the text that is copied. */
  readonly start: number;
  readonly children: ReactNode;
}

interface KeptSelection {
  readonly anchor: SelectionEnd;
  readonly focus: SelectionEnd;
}

/** Counted in the text of the piece around it, if any: the nodes in there may change. */
interface SelectionEnd {
  readonly element: Node;
  readonly offset: number;
  readonly inPiece: boolean;
}

/** A drawn piece of a text. What is selected in it stays selected while an answer grows. */
export class TextPiece extends Component<TextPieceProps> {
  readonly #element = createRef<HTMLSpanElement>();

  /** New text in a text node takes the selection out of it. */
  override getSnapshotBeforeUpdate(): KeptSelection | null {
    const element = this.#element.current;
    const selection = getSelection();
    if (!element || !selection?.anchorNode || !selection.focusNode || selection.isCollapsed) {
      return null;
    }
    if (!element.contains(selection.anchorNode) && !element.contains(selection.focusNode)) {
      return null;
    }
    return {
      anchor: endAt(selection.anchorNode, selection.anchorOffset),
      focus: endAt(selection.focusNode, selection.focusOffset),
    };
  }

  override componentDidUpdate(_: TextPieceProps, __: unknown, kept: KeptSelection | null): void {
    if (!kept?.anchor.element.isConnected || !kept.focus.element.isConnected) return;
    const [anchor, focus] = [placeOf(kept.anchor), placeOf(kept.focus)];
    getSelection()?.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset);
  }

  override render(): ReactNode {
    return (
      <span ref={this.#element} data-text-start={this.props.start}>
        {this.props.children}
      </span>
    );
  }
}

function endAt(node: Node, offset: number): SelectionEnd {
  const piece = pieceAround(node);
  return piece
    ? { element: piece, offset: textBefore(piece, { node, offset }), inPiece: true }
    : { element: node, offset, inPiece: false };
}

/** The text may have become shorter: then the selection ends with it. */
function placeOf({ element, offset, inPiece }: SelectionEnd): Place {
  if (!inPiece) return { node: element, offset: Math.min(offset, lengthOf(element)) };
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let before = 0;
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const length = lengthOf(node);
    if (offset <= before + length) return { node, offset: offset - before };
    before += length;
  }
  return { node: element, offset: element.childNodes.length };
}

function lengthOf(node: Node): number {
  return node.nodeValue?.length ?? node.childNodes.length;
}
