/** Hears what the documents of a guest page tell, and answers the one that asked for a choice. */
import type { GuestNews } from '../../page/guest-messages.ts';
import { watchGuest } from '../../page/guest-watch.ts';
import type { ProtocolSession } from '../protocol-connection.ts';

/** Pages reach nothing in it. */
const WORLD = 'guest';
const BINDING = 'guestNews';
const SOURCE = `(${watchGuest})()`;

export class GuestNewsLine {
  readonly #hear: (news: GuestNews) => void;
  #asking: { readonly session: ProtocolSession; readonly context: number } | undefined;

  constructor(hear: (news: GuestNews) => void) {
    this.#hear = hear;
  }

  install(session: ProtocolSession): void {
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
      if (name !== BINDING) return;
      const news = JSON.parse(payload) as GuestNews;
      if (news.type === 'pick') this.#asking = { session, context };
      this.#hear(news);
    });
    // Only then does a new document get the binding.
    session.tell('Runtime.enable');
    session.tell('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
    session.tell('Page.addScriptToEvaluateOnNewDocument', {
      source: SOURCE,
      worldName: WORLD,
      runImmediately: true,
    });
  }

  pick(value: string): void {
    this.#asking?.session.tell('Runtime.callFunctionOn', {
      functionDeclaration: 'function(value) { guestPicked(value) }',
      executionContextId: this.#asking.context,
      arguments: [{ value }],
      userGesture: true,
    });
    this.#asking = undefined;
  }
}
