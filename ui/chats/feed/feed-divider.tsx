import type { ChapterPart } from '../../../src/domain/chats/message-parts.ts';
import './feed-divider.css';

interface FeedDividerProps {
  readonly id: string;
  readonly title: string;
  readonly summary?: string | null;
}

/** A line across the feed, with the name of what begins there. */
export function FeedDivider({ id, title, summary }: FeedDividerProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't hold text
    <div id={id} className="feed-divider" role="separator" aria-label={title}>
      <span className="feed-divider-title">{title}</span>
      {summary && <span className="feed-divider-summary">{summary}</span>}
    </div>
  );
}

export function ChapterDivider({ part }: { readonly part: ChapterPart }) {
  const id = `chapter-${part.id.replace(/[^\w-]/g, '_')}`;
  return <FeedDivider id={id} title={part.title} summary={part.summary} />;
}
