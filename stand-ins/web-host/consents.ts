/**
 * What the user must confirm where no page of the application can do it for them: each question has a
 * page under another name of this host, whose address only its own window gets.
 */
import { randomBytes } from 'node:crypto';
import { escapeMarkup } from '../../src/shared/plain-text.ts';
import type { MessageBoxOptions } from '../../src/shell/shell.ts';
import { htmlPage } from './html.ts';

interface OpenConsent {
  readonly question: MessageBoxOptions;
  readonly secret: string;
  readonly answer: (button: number) => void;
}

export class Consents {
  readonly #open = new Map<string, OpenConsent>();

  /** Settles with the pressed button. */
  async ask(
    question: MessageBoxOptions,
    tell: (request: { id: string; message: string }) => void,
  ): Promise<number> {
    const id = randomBytes(12).toString('base64url');
    const secret = randomBytes(24).toString('base64url');
    const { promise, resolve } = Promise.withResolvers<number>();
    this.#open.set(id, { question, secret, answer: resolve });
    tell({ id, message: question.message });
    try {
      return await promise;
    } finally {
      this.#open.delete(id);
    }
  }

  /** The path of its page; null for a question that nobody asks any more. */
  pathOf(id: string): string | null {
    const consent = this.#open.get(id);
    return consent ? `/consent/${id}?secret=${consent.secret}` : null;
  }

  decline(id: string): void {
    const consent = this.#open.get(id);
    consent?.answer(consent.question.cancelButton ?? 0);
  }

  declineAll(): void {
    for (const id of this.#open.keys()) this.decline(id);
  }

  /** Those that a page which has just connected must be told of. */
  *waiting(): Iterable<{ readonly id: string; readonly message: string }> {
    for (const [id, { question }] of this.#open) yield { id, message: question.message };
  }

  /** The page with its buttons, or what became of a press; null without the right secret. */
  page(id: string, query: URLSearchParams, pressed: string | null): string | null {
    const consent = this.#open.get(id);
    if (!consent || query.get('secret') !== consent.secret) return null;
    const { question, answer } = consent;
    if (pressed === null) return questionPage(question);
    const button = Number(pressed);
    if (!(button in question.buttons)) return null;
    answer(button);
    return htmlPage(question.title, '<p>Thank you. This window can be closed.</p>');
  }
}

function questionPage({ title, message, detail = '', buttons }: MessageBoxOptions): string {
  const choices = buttons.map(
    (label, index) => `<button name="button" value="${index}">${escapeMarkup(label)}</button>`,
  );
  return htmlPage(
    title,
    `<h1>${escapeMarkup(message)}</h1><p>${escapeMarkup(detail)}</p><form method="post">${choices.join(' ')}</form>`,
  );
}
