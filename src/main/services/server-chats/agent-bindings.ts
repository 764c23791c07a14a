import type { RemoteBinding } from './journal-records.ts';

/** Chats with the same scope talk to one engine about one directory, and share its event stream. */
export function remoteScopeKey(
  binding: Pick<RemoteBinding, 'connectionId' | 'environmentId' | 'directory' | 'generation'>,
): string {
  const { connectionId, environmentId, directory, generation } = binding;
  return JSON.stringify([connectionId, environmentId, directory, generation]);
}

/** The binding of each chat on a server, by the id of the chat. */
export class RemoteAgentBindings {
  readonly #bindings = new Map<string, RemoteBinding>();
  readonly #scopes = new Map<string, Set<string>>();
  /** When each chat was first bound: bound anew, it keeps its place. */
  readonly #positions = new Map<string, number>();
  #nextPosition = 0;

  get size(): number {
    return this.#bindings.size;
  }

  get(chatId: string): RemoteBinding | undefined {
    return this.#bindings.get(chatId);
  }

  has(chatId: string): boolean {
    return this.#bindings.has(chatId);
  }

  entries(): MapIterator<[string, RemoteBinding]> {
    return this.#bindings.entries();
  }

  values(): MapIterator<RemoteBinding> {
    return this.#bindings.values();
  }

  [Symbol.iterator](): MapIterator<[string, RemoteBinding]> {
    return this.entries();
  }

  set(chatId: string, binding: RemoteBinding): void {
    this.#leaveScope(chatId);
    const key = remoteScopeKey(binding);
    const chats = this.#scopes.get(key);
    if (chats) chats.add(chatId);
    else this.#scopes.set(key, new Set([chatId]));
    if (!this.#positions.has(chatId)) this.#positions.set(chatId, this.#nextPosition++);
    this.#bindings.set(chatId, binding);
  }

  delete(chatId: string): boolean {
    this.#leaveScope(chatId);
    this.#positions.delete(chatId);
    return this.#bindings.delete(chatId);
  }

  /** Of the wanted chats those that share the scope, the one that was bound first first. */
  inScope(binding: RemoteBinding, wanted: ReadonlySet<string>): RemoteBinding[] {
    return [...(this.#scopes.get(remoteScopeKey(binding)) ?? [])]
      .filter(chatId => wanted.has(chatId))
      .toSorted((a, b) => this.#position(a) - this.#position(b))
      .flatMap(chatId => this.#bindings.get(chatId) ?? []);
  }

  #position(chatId: string): number {
    return this.#positions.get(chatId) ?? 0;
  }

  #leaveScope(chatId: string): void {
    const held = this.#bindings.get(chatId);
    if (!held) return;
    const key = remoteScopeKey(held);
    const chats = this.#scopes.get(key);
    chats?.delete(chatId);
    if (chats?.size === 0) this.#scopes.delete(key);
  }
}
