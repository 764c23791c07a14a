import type { PermissionPart, QuestionPart } from '../../../domain/chats/message-parts.ts';
import { permissionDecision } from '../../../domain/permissions/permission-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { PermissionRule, TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { digestOf } from '../../../shared/node/digest.ts';
import type { RemoteBinding } from './journal-records.ts';

/** What the user sees of a request, and how they answered it. */
export type DecisionCard = PermissionPart | QuestionPart;

interface SeenRequest {
  readonly sessionId: string;
  readonly digest: string;
  readonly firstSeen: number;
}

interface ChatGrants {
  readonly settings: string;
  readonly requests: Set<string>;
}

export interface DecisionsOptions {
  readonly binding: (chatId: string) => RemoteBinding;
  readonly settings: (chatId: string) => TaskSettings;
}

/**
 * What the agents of servers asked, as the user saw it: an answer must never reach a request that has
 * changed since. All of it ends with the application.
 */
export class RemoteAgentDecisions {
  readonly #options: DecisionsOptions;
  /** Each by its chat and request. */
  readonly #seen = new Map<string, SeenRequest>();
  readonly #cards = new Map<string, DecisionCard>();
  /** What the user allowed for the rest of a chat. */
  readonly #grants = new Map<string, ChatGrants>();

  constructor(options: DecisionsOptions) {
    this.#options = options;
  }

  /** Gives the time at which the request was first seen. `request` is the engine's own record. */
  observeDecision(chatId: string, requestId: string, request: unknown): number {
    const key = keyOf(chatId, requestId);
    const digest = digestOf(request);
    const known = this.#seen.get(key);
    if (known && known.digest !== digest) throw contentChanged();
    if (known) return known.firstSeen;
    const { sessionId } = this.#options.binding(chatId);
    const firstSeen = Date.now();
    this.#seen.set(key, { sessionId, digest, firstSeen });
    return firstSeen;
  }

  /** Fails unless the user was asked just this, in the session to which the chat is bound now. */
  assertDecision(chatId: string, requestId: string, request: unknown): void {
    const known = this.#seen.get(keyOf(chatId, requestId));
    const { sessionId } = this.#options.binding(chatId);
    if (known?.sessionId !== sessionId || known.digest !== digestOf(request))
      throw contentChanged();
  }

  answer(chatId: string, requestId: string): DecisionCard | undefined {
    return this.#cards.get(keyOf(chatId, requestId));
  }

  rememberAnswer(chatId: string, requestId: string, card: DecisionCard): void {
    this.#cards.set(keyOf(chatId, requestId), card);
  }

  /** Holds for the rest of the chat, as long as its settings stay the same. */
  grant(chatId: string, permission: string, patterns: readonly string[]): void {
    const settings = this.#settingsOf(chatId);
    const held = this.#grants.get(chatId);
    const grants = held?.settings === settings ? held : { settings, requests: new Set<string>() };
    grants.requests.add(JSON.stringify([permission, patterns]));
    this.#grants.set(chatId, grants);
  }

  granted(chatId: string, permission: string, patterns: readonly string[]): boolean {
    const grants = this.#grants.get(chatId);
    if (!grants) return false;
    if (grants.settings === this.#settingsOf(chatId)) {
      return grants.requests.has(JSON.stringify([permission, patterns]));
    }
    this.#grants.delete(chatId);
    return false;
  }

  /** The other requests of the chat are no longer open. */
  retain(chatId: string, active: ReadonlySet<string>): void {
    this.#drop(chatId, requestId => !active.has(requestId));
  }

  forget(chatId: string): void {
    this.#grants.delete(chatId);
    this.#drop(chatId, () => true);
  }

  #settingsOf(chatId: string): string {
    return JSON.stringify(this.#options.settings(chatId));
  }

  #drop(chatId: string, isGone: (requestId: string) => boolean): void {
    const prefix = keyOf(chatId, '');
    for (const requests of [this.#seen, this.#cards]) {
      for (const key of requests.keys()) {
        if (key.startsWith(prefix) && isGone(key.slice(prefix.length))) requests.delete(key);
      }
    }
  }
}

/** Whether what the user allowed for the chat may answer: a rule that says "ask" wants them again. */
export function rememberedAnswerApplies(
  rules: readonly PermissionRule[],
  tool: string,
  patterns: readonly string[],
): boolean {
  return permissionDecision(rules, tool, patterns) !== 'ask';
}

function keyOf(chatId: string, requestId: string): string {
  return `${chatId}:${requestId}`;
}

function contentChanged(): VerdalError {
  return new VerdalError('remote-decision-content-changed');
}
