import type { PermissionPart, QuestionPart } from '../../../../domain/chats/message-parts.ts';

/** A card that asks the user, or did. */
export interface TurnCard {
  readonly part: PermissionPart | QuestionPart;
  /** The call of the agent's that led to it. */
  readonly callID?: string | undefined;
}

/** Gives out each card of a turn once. */
export class TurnCards {
  readonly #left: Map<string, TurnCard>;

  constructor(cards: readonly TurnCard[]) {
    this.#left = new Map(cards.map(card => [card.part.id, card]));
  }

  takeOf(callID: string): readonly TurnCard['part'][] {
    return this.#take([...this.#left.values()].filter(card => card.callID === callID));
  }

  takeAll(): readonly TurnCard['part'][] {
    return this.#take([...this.#left.values()]);
  }

  #take(cards: readonly TurnCard[]): readonly TurnCard['part'][] {
    const parts = cards.map(({ part }) => part);
    for (const { id } of parts) this.#left.delete(id);
    return parts;
  }
}
