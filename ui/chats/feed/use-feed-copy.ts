import { type RefObject, useEffect } from 'react';
import { shortcutKey } from '../../../src/shared/shortcut-key.ts';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { selectedText } from '../../kit/selected-text.ts';

/** Selecting and copying in a feed take in the messages that are not drawn. */
export function useFeedCopy(feedRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const feed = feedRef.current;
    if (!feed) return;
    // A selection inside one text has been copied by that text, on the event's way up.
    const copy = (event: ClipboardEvent) => {
      if (event.defaultPrevented || isEditableTarget(event.target)) return;
      const text = selectedText(feed);
      if (text === null) return;
      event.clipboardData?.setData('text/plain', text);
      event.preventDefault();
    };
    // The browser's own "all" would begin at the first message that is drawn.
    const selectAll = (event: KeyboardEvent) => {
      const { ctrlKey, metaKey, shiftKey, altKey, target } = event;
      const isAsked = shortcutKey(event) === 'a' && (ctrlKey || metaKey) && !shiftKey && !altKey;
      if (!isAsked || isEditableTarget(target)) return;
      event.preventDefault();
      getSelection()?.selectAllChildren(feed);
    };
    document.addEventListener('copy', copy);
    feed.addEventListener('keydown', selectAll);
    return () => {
      document.removeEventListener('copy', copy);
      feed.removeEventListener('keydown', selectAll);
    };
  }, [feedRef]);
}
