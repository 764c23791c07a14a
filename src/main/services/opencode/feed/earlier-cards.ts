import { closeParts } from '../../../../domain/agent/interruption.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';

/**
 * Puts the cards that a stored answer had back to where they stood. The engine's history knows
 * nothing of them, and the parts of a forked session have new ids: only their order tells the place.
 */
export function withEarlierCards(
  parts: readonly MessagePart[],
  stored: readonly MessagePart[],
): readonly MessagePart[] {
  const known = new Set(parts.map(({ id }) => id));
  const missing = closeParts(stored).filter(part => isCard(part) && !known.has(part.id));
  if (missing.length === 0) return parts;
  const steps = parts.filter(isStep);
  const places = missing.map(
    card => steps[Math.min(stepsBefore(stored, card.id), steps.length) - 1],
  );
  const cardsAfter = (step: MessagePart | undefined) =>
    missing.filter((_, index) => places[index] === step);
  const first = parts.findIndex(isStep);
  const start = first < 0 ? parts.length : first;
  return [
    ...parts.slice(0, start),
    ...cardsAfter(undefined),
    ...parts.slice(start).flatMap(part => [part, ...(isStep(part) ? cardsAfter(part) : [])]),
  ];
}

function stepsBefore(stored: readonly MessagePart[], id: string): number {
  const place = stored.findIndex(part => part.id === id);
  return stored.slice(0, place).filter(isStep).length;
}

function isCard({ type }: MessagePart): boolean {
  return type === 'permission' || type === 'question';
}

/** A plan may move on to a later turn. */
function isStep(part: MessagePart): boolean {
  return part.type !== 'plan' && !isCard(part);
}
