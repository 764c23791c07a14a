import { useEffect, useState } from 'react';
import {
  MENTION_DEBOUNCE_MS,
  type MentionCandidate,
  type MentionRoot,
  mentionFiles,
} from '../../../src/application/composer/mentions.ts';
import { useApp } from '../../app/app-context.tsx';

interface Found {
  readonly query: string;
  readonly files: readonly MentionCandidate[];
}

/** Null while nothing was found yet: an empty list says that there is nothing. */
export function useMentionFileSearch(
  roots: readonly MentionRoot[],
  query: string,
): readonly MentionCandidate[] | null {
  const { workspace } = useApp().ports;
  const [found, setFound] = useState<Found | null>(null);

  useEffect(() => {
    if (query === '' || roots.length === 0) return;
    let replaced = false;
    const search = async () => {
      const hits = await Promise.all(
        // A folder that can't be searched has nothing to offer; the others still have.
        roots.map(({ path }) => workspace.find(path, query).catch(() => [])),
      );
      if (!replaced) setFound({ query, files: mentionFiles(query, roots, hits) });
    };
    const timer = setTimeout(search, MENTION_DEBOUNCE_MS);
    return () => {
      replaced = true;
      clearTimeout(timer);
    };
  }, [workspace, roots, query]);

  if (query === '' || !found) return null;
  if (found.query === query) return found.files;
  // Until the next search has ended, what still fits stays: the list would come and go at every key.
  const fitting = found.files.filter(({ name }) =>
    name.toLowerCase().includes(query.toLowerCase()),
  );
  return fitting.length > 0 ? fitting : null;
}
