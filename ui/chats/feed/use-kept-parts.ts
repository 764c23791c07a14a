import { useEffect, useMemo, useRef } from 'react';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { equal } from '../../../src/shared/unknown-values.ts';

/**
 * An answer arrives whole with every new word. Parts that say the same as before stay the same
 * objects, so that only the one that grew is drawn again.
 */
export function useKeptParts(parts: readonly MessagePart[]): readonly MessagePart[] {
  const previous = useRef(parts);
  const kept = useMemo(() => {
    const known = new Map(previous.current.map(part => [part.id, part]));
    return parts.map(part => {
      const before = known.get(part.id);
      return before && equal(before, part) ? before : part;
    });
  }, [parts]);
  useEffect(() => {
    previous.current = kept;
  }, [kept]);
  return kept;
}
