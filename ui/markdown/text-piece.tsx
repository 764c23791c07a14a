import { Component, createRef, type ReactNode } from 'react';
import { textBefore } from './copy-selection.ts';

interface TextPieceProps {
  /** Where the piece begins in the text that is copied. */
  readonly start: number;
  readonly children: ReactNode;
}

interface KeptSelection {
  readonly anchor: SelectionEnd;
  readonly focus: SelectionEnd;
}

type SelectionEnd = { readonly inside: number } | { readonly node: Node; readonly offset: number };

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
    const endOf = (node: Node, offset: number): SelectionEnd =>
      element.contains(node) ? { inside: textBefore(element, { node, offset }) } : { node, offset };
    const anchor = endOf(selection.anchorNode, selection.anchorOffset);
    const focus = endOf(selection.focusNode, selection.focusOffset);
    return 'inside' in anchor || 'inside' in focus ? { anchor, focus } : null;
  }

  override componentDidUpdate(_: TextPieceProps, __: unknown, kept: KeptSelection | null): void {
    const element = this.#element.current;
    if (!kept || !element) return;
    const [anchor, focus] = [kept.anchor, kept.focus].map(end =>
      'inside' in end ? placeAt(element, end.inside) : end,
    );
    if (!anchor?.node.isConnected || !focus?.node.isConnected) return;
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

function placeAt(
  element: Element,
  textOffset: number,
): { readonly node: Node; readonly offset: number } {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let before = 0;
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const { length } = node.nodeValue ?? '';
    if (textOffset <= before + length) return { node, offset: textOffset - before };
    before += length;
  }
  return { node: element, offset: element.childNodes.length };
}
