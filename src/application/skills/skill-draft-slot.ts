/** Keeps the one skill that is being edited, for the place that edits it. */
export class SkillDraftSlot<Owner, Draft> {
  #editing: { readonly owner: Owner; readonly value: Draft } | null = null;

  get(owner: Owner): Draft | null {
    return this.#editing?.owner === owner ? this.#editing.value : null;
  }

  set(owner: Owner, value: Draft | null): void {
    this.#editing = value === null ? null : { owner, value };
  }
}
