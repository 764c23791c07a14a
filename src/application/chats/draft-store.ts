/** What the user has typed and attached, for each chat and for the new task. Nothing of it is saved. */
import type { MessageAttachment } from '../../domain/chats/chat-records.ts';
import { Emitter } from '../../shared/emitter.ts';

export interface Draft {
  readonly text: string;
  readonly attachments: readonly MessageAttachment[];
}

export type DraftPatch = Partial<Draft> | ((draft: Draft) => Partial<Draft>);

export const EMPTY_DRAFT = Object.freeze<Draft>({ text: '', attachments: [] });

/** Without a chat it is the draft of the new task. */
export function draftKeyOf(chatId: string | null | undefined): string {
  return chatId ?? '';
}

export class DraftStore {
  /** Only those with something in them. */
  readonly #drafts = new Map<string, Draft>();
  /** The words that came back unsent, with which a draft begins. */
  readonly #restored = new Map<string, string>();
  readonly #changes = new Emitter<void>();

  /** The same object until the draft changes. */
  get(key: string): Draft {
    return this.#drafts.get(key) ?? EMPTY_DRAFT;
  }

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  set(key: string, patch: DraftPatch): void {
    const current = this.get(key);
    const { text = current.text, attachments = current.attachments } =
      typeof patch === 'function' ? patch(current) : patch;
    if (text === current.text && attachments === current.attachments) return;
    if (text === '' && attachments.length === 0) {
      this.delete(key);
      return;
    }
    this.#drafts.set(key, { text, attachments });
    this.#changes.emit();
  }

  /** A file that the draft holds already is left out. */
  attach(key: string, attachments: readonly MessageAttachment[]): void {
    this.set(key, draft => ({ attachments: withAttachments(draft.attachments, attachments) }));
  }

  /**
   * Gives back a message that could not be sent. It stands before whatever the user has begun since,
   * and after those that came back before it.
   */
  restore(key: string, unsent: Draft): void {
    const { text, attachments } = this.get(key);
    const before = this.#restored.get(key);
    const follows = before !== undefined && `${text}\n\n`.startsWith(`${before}\n\n`);
    const restored = paragraphs(follows ? before : '', unsent.text);
    this.#restored.set(key, restored);
    this.set(key, {
      text: paragraphs(restored, follows ? text.slice(before.length + 2) : text),
      attachments: withAttachments(unsent.attachments, attachments),
    });
  }

  delete(key: string): void {
    this.#restored.delete(key);
    if (this.#drafts.delete(key)) this.#changes.emit();
  }
}

function paragraphs(first: string, second: string): string {
  return first === '' || second === '' ? first + second : `${first}\n\n${second}`;
}

/** The same list when nothing is new. */
function withAttachments(
  attachments: readonly MessageAttachment[],
  further: readonly MessageAttachment[],
): readonly MessageAttachment[] {
  const all = [...attachments];
  for (const one of further) if (!all.some(other => isSameFile(one, other))) all.push(one);
  return all.length === attachments.length ? attachments : all;
}

function isSameFile(one: MessageAttachment, other: MessageAttachment): boolean {
  return one.id === other.id || (Boolean(one.path) && one.path === other.path);
}
