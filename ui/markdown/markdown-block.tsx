import { type ReactNode, useCallback, useMemo } from 'react';
import { WindowedList } from '../kit/windowed-list.tsx';
import type { ListBlock, MarkdownBlock } from './block-shapes.ts';
import { Formula } from './formula.tsx';
import { MarkdownTable } from './markdown-table.tsx';
import { renderInlineLine, renderInlineLines } from './render-inline.tsx';
import { SelectableText } from './selectable-text.tsx';
import { joinedLines, startsOf, visibleText } from './visible-text.ts';

/** Draws a block of code in place of the plain one; text that is copied begins at the base offset. */
export type RenderCode = (lang: string, code: string, key: number, baseOffset: number) => ReactNode;

export interface BlockOptions {
  readonly document: boolean;
  readonly renderCode: RenderCode | undefined;
  readonly windowed: boolean;
}

const LONG_LIST_ITEMS = 80;
const ITEM_PX = 28;
/** Items further in look like these. */
const DEEPEST = 3;

export function renderMarkdownBlock(
  block: MarkdownBlock,
  index: number,
  options: BlockOptions,
  baseOffset = 0,
): ReactNode {
  return <BlockView key={index} {...{ block, index, options, baseOffset }} />;
}

interface BlockViewProps {
  readonly block: MarkdownBlock;
  readonly index: number;
  readonly options: BlockOptions;
  readonly baseOffset: number;
}

function BlockView({ block, index, options, baseOffset }: BlockViewProps): ReactNode {
  const { document, renderCode, windowed } = options;
  const text = (source: string, joined: boolean) => {
    if (windowed) {
      return <SelectableText formatted text={source} document={joined} baseOffset={baseOffset} />;
    }
    return joined ? renderInlineLine(joinedLines(source)) : renderInlineLines(source);
  };
  switch (block.kind) {
    case 'p':
      return <p>{text(block.text, document)}</p>;
    case 'h':
      return block.level === 1 ? (
        <h3>{text(block.text, false)}</h3>
      ) : (
        <h4>{text(block.text, false)}</h4>
      );
    case 'quote':
      return <blockquote>{text(block.text, false)}</blockquote>;
    case 'formula':
      return (
        <Formula display start={baseOffset}>
          {block.source}
        </Formula>
      );
    case 'hr':
      return <hr />;
    case 'table':
      return <MarkdownTable block={block} windowed={windowed} baseOffset={baseOffset} />;
    case 'ul':
    case 'ol':
      return <ListView block={block} windowed={windowed} baseOffset={baseOffset} />;
    case 'code': {
      if (renderCode) return renderCode(block.lang, block.code, index, baseOffset);
      return (
        <pre className="md-code" data-lang={block.lang || undefined}>
          <code>
            {windowed ? <SelectableText text={block.code} baseOffset={baseOffset} /> : block.code}
          </code>
        </pre>
      );
    }
  }
}

interface ListViewProps {
  readonly block: ListBlock;
  readonly windowed: boolean;
  readonly baseOffset: number;
}

interface ListItem {
  readonly source: string;
  readonly start: number;
  readonly depth: number;
}

function ListView({ block, windowed, baseOffset }: ListViewProps) {
  const items = useMemo(() => placeItems(block, baseOffset), [block, baseOffset]);
  const renderItem = useCallback(
    ({ source, start, depth }: ListItem) => {
      const text = windowed ? (
        <SelectableText formatted text={source} baseOffset={start} />
      ) : (
        renderInlineLine(source)
      );
      return depth === 0 ? text : <span data-depth={Math.min(depth, DEEPEST)}>{text}</span>;
    },
    [windowed],
  );
  const firstNumber = block.kind === 'ol' ? block.start : undefined;
  const numbers = block.kind === 'ol' && block.depths ? numbersAt(block.depths, firstNumber) : null;
  const content =
    windowed && items.length > LONG_LIST_ITEMS ? (
      <WindowedList
        as="li"
        keepEnds
        items={items}
        itemKey={itemIndex}
        renderItem={renderItem}
        itemText={itemText}
        threshold={0}
        estimate={ITEM_PX}
        firstNumber={firstNumber}
      />
    ) : (
      items.map((item, index) => (
        <li key={item.start} value={numbers?.[index]}>
          {renderItem(item)}
        </li>
      ))
    );
  return block.kind === 'ul' ? <ul>{content}</ul> : <ol start={firstNumber}>{content}</ol>;
}

/** Items that are set in count on their own, and the outer ones go on after them. */
function numbersAt(depths: readonly number[], first = 1): readonly number[] {
  const last: number[] = [];
  return depths.map((depth, index) => {
    last.length = depth + 1;
    const number = index === 0 ? first : (last[depth] ?? 0) + 1;
    last[depth] = number;
    return number;
  });
}

function itemIndex(_: ListItem, index: number): number {
  return index;
}

function itemText({ source }: ListItem): string {
  return visibleText(source);
}

function placeItems({ items, depths }: ListBlock, baseOffset: number): readonly ListItem[] {
  const starts = startsOf(
    items.map(item => visibleText(item)),
    baseOffset,
    1,
  );
  return items.map((source, index) => ({
    source,
    start: starts[index] ?? baseOffset,
    depth: depths?.[index] ?? 0,
  }));
}
