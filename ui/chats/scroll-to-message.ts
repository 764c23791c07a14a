import './scroll-to-message.css';

/** The element of a message, or of the room that a long feed keeps for it. */
export function messageElement(messageId: string): HTMLElement | null {
  return (
    document.getElementById(`message-shell-${messageId}`) ??
    document.getElementById(`msg-${messageId}`)
  );
}

/** Brings a message that is drawn to the top of its feed, and lets it light up for a moment. */
export function scrollToMessage(messageId: string, behavior: ScrollBehavior = 'smooth'): void {
  const element = messageElement(messageId);
  if (!element) return;
  const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  element.scrollIntoView({ block: 'start', behavior: calm ? 'instant' : behavior });
  flash(element);
}

/** Asked for again, the light begins anew. */
function flash(element: HTMLElement): void {
  if (element.dataset.flash !== undefined) {
    for (const animation of element.getAnimations()) animation.currentTime = 0;
    return;
  }
  element.dataset.flash = '';
  const end = ({ target }: AnimationEvent) => {
    if (target !== element) return;
    delete element.dataset.flash;
    element.removeEventListener('animationend', end);
  };
  element.addEventListener('animationend', end);
}
