import { useCallback, useEffect, useMemo, useRef } from 'react';
import { classNames } from '../kit/class-names.ts';
import { WindowedList } from '../kit/windowed-list.tsx';
import type { MarkdownBlock } from './block-shapes.ts';
import {
  copySelectionAsSource,
  endOfPieceBefore,
  type FindOffset,
  textBefore,
} from './copy-selection.ts';
import { type RenderCode, renderMarkdownBlock } from './markdown-block.tsx';
import { readSections, type Section, textOf } from './sections.ts';
import './markdown.css';

export interface MarkdownProps {
  readonly source: string;
  readonly className?: string | undefined;
  /** A file, where line breaks inside a paragraph mean nothing, and not an answer. */
  readonly document?: boolean;
  readonly renderCode?: RenderCode | undefined;
}

/** Markdown of any length: only blocks near the screen are drawn, and all of it can be copied. */
export function WindowedMarkdown({
  source,
  className,
  document = false,
  renderCode,
}: MarkdownProps) {
  const sections = useSections(source, document);
  const renderSection = useCallback(
    (section: Section, index: number) =>
      renderMarkdownBlock(
        section.block,
        index,
        { document, renderCode, windowed: true },
        section.start,
      ),
    [document, renderCode],
  );
  return (
    <div
      className={classNames('md md-windowed selectable', className)}
      onCopy={event =>
        copySelectionAsSource(
          event,
          () => textOf(sections),
          0,
          findOffsetIn(event.currentTarget, sections),
        )
      }
    >
      <WindowedList
        items={sections}
        itemKey={sectionIndex}
        renderItem={renderSection}
        itemText={sectionText}
        pinned={isFirst}
        threshold={20}
        estimate={sectionHeight}
      />
      <div className="md-end">
        <br />
      </div>
    </div>
  );
}

function useSections(source: string, document: boolean): readonly Section[] {
  const previous = useRef<{ readonly document: boolean; readonly sections: readonly Section[] }>(
    null,
  );
  const sections = useMemo(() => {
    const known = previous.current?.document === document ? previous.current.sections : [];
    return readSections(source, document, known);
  }, [source, document]);
  useEffect(() => {
    previous.current = { document, sections };
    return placeWhenIdle(sections);
  }, [document, sections]);
  return sections;
}

/** Finds out where the sections begin before a jump to the end of the text has to wait for it. */
function placeWhenIdle(sections: readonly Section[]): () => void {
  let placed = 0;
  const place = (deadline: IdleDeadline) => {
    while (placed < sections.length && deadline.timeRemaining() > 1) {
      sections[placed]?.place();
      placed += 1;
    }
    if (placed < sections.length) request = requestIdleCallback(place);
  };
  let request = requestIdleCallback(place);
  return () => cancelIdleCallback(request);
}

/** Ends of a selection often lie between blocks: when all is selected, or a paragraph by three clicks. */
function findOffsetIn(container: Element, sections: readonly Section[]): FindOffset {
  return (place, edge) => {
    if (!container.contains(place.node)) return undefined;
    const row = rowAt(container, place.node, place.offset);
    const section = row && sections[rowIndex(container, row)];
    if (!section) return sections.at(-1)?.end;
    const isInside = row.contains(place.node);
    const within = isInside ? offsetInside(row, section, place) : section.start;
    if (edge === 'start' || within > section.start) return within;
    const before = sections[sections.indexOf(section) - 1];
    return before?.end ?? 0;
  };
}

function offsetInside(row: Element, section: Section, place: Parameters<FindOffset>[0]): number {
  const known = endOfPieceBefore(row, place);
  if (known !== undefined) return known;
  if (row.querySelector('[data-text-start]')) return section.start;
  return Math.min(section.start + textBefore(row, place), section.end);
}

function rowAt(container: Element, node: Node, offset: number): Element | undefined {
  const rows = [...container.querySelectorAll(':scope > .virtual-row')];
  if (node !== container) return rows.find(row => row.contains(node));
  return rows.find(row => row === container.children[offset]);
}

function rowIndex(container: Element, row: Element): number {
  const index = row.getAttribute('data-virtual-index');
  return index === null ? [...container.children].indexOf(row) : Number(index);
}

/** Selecting everything reaches from here to the empty line at the end, whatever is drawn between. */
function isFirst({ isFirst }: Section): boolean {
  return isFirst;
}

function sectionIndex(_: Section, index: number): number {
  return index;
}

function sectionText({ text }: Section): string {
  return text;
}

function sectionHeight({ block }: Section): number {
  return estimatedHeight(block);
}

function estimatedHeight(block: MarkdownBlock): number {
  switch (block.kind) {
    case 'code':
      return Math.max(22, block.code.split('\n').length * 22);
    case 'table':
      return (block.rows.length + 1) * 34;
    case 'ul':
    case 'ol':
      return block.items.length * 26;
    case 'formula':
      return block.source.split('\n').length * 32;
    case 'hr':
      return 24;
    case 'p':
    case 'h':
    case 'quote':
      return Math.max(24, Math.ceil(block.text.length / 80) * 24);
  }
}
