/** The keyboard's road from the composer up to a request that waits, and back. */
import type { KeyboardEvent } from 'react';
import { useT } from '../../app/use-t.ts';
import { Kbd } from '../../kit/kbd.tsx';
import { takesFocus } from '../../kit/overlays/focusables.ts';
import './request-keys.css';

/** For the page of a chat. Ctrl+Up leads to the nearest request, and from there to the one above. */
export function goToRequest(event: KeyboardEvent): void {
  const { key, altKey, ctrlKey, metaKey, shiftKey, currentTarget: page } = event;
  if (key !== 'ArrowUp' || !ctrlKey || altKey || metaKey || shiftKey) return;
  const focused = document.activeElement;
  if (event.defaultPrevented || event.nativeEvent.isComposing || !page.contains(focused)) return;
  const cards = [...page.querySelectorAll<HTMLElement>('.request-card')];
  const from = cards.findIndex(card => card.contains(focused));
  const card = cards.at(Math.max(from, 0) - 1);
  if (!card) return;
  event.preventDefault();
  card.scrollIntoView({ block: 'nearest', behavior: 'instant' });
  // A permission is entered at its frame, where its shortcuts work and no plain key allows it.
  takesFocus(card.querySelector<HTMLElement>('.question-field :enabled') ?? card);
}

/** Stands on a card, and names the key that leads to it or away from it. */
export function RequestKeys() {
  const t = useT();
  return (
    <span className="request-keys">
      <span className="request-keys-there">
        <Kbd>Ctrl</Kbd>+<Kbd>↑</Kbd> {t('chat.request.keys.there')}
      </span>
      <span className="request-keys-back">
        <Kbd>Esc</Kbd> {t('chat.request.keys.back')}
      </span>
    </span>
  );
}
