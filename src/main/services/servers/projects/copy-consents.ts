import { hash } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { Store } from '../../store/store.ts';

const SETTING = 'remoteProjectCopyConsents';
const CONSENTS_MAX = 10_000;

/** Earlier versions didn't name the server. */
const consentsSchema = z
  .array(z.string().regex(/^(?:[A-Za-z0-9_-]{1,128}:)?[0-9a-f]{64}$/))
  .max(CONSENTS_MAX);

/** One folder, for one request of one project on one server. */
export interface FolderCopy {
  readonly connectionId: string;
  readonly projectKey: string;
  readonly requestKey: string;
  readonly folder: string;
}

/** What the user has already agreed to copy, so that nobody is asked twice for the same. */
export class CopyConsents {
  readonly #store: Store;
  readonly #given: Set<string>;

  constructor(store: Store) {
    this.#store = store;
    this.#given = new Set(consentsSchema.safeParse(store.getSetting(SETTING, [])).data);
  }

  has(copy: FolderCopy): boolean {
    return this.#given.has(consentFor(copy)) || this.#given.has(digestOf(copy));
  }

  add(copies: readonly FolderCopy[]): void {
    if (this.#given.size + copies.length > CONSENTS_MAX) {
      throw new VerdalError('project-copy-consent-limit');
    }
    for (const copy of copies) this.#given.add(consentFor(copy));
    this.#save();
  }

  /** With it go those that name no server. */
  forget(connectionId: string): void {
    for (const consent of this.#given) {
      if (consent.startsWith(`${connectionId}:`) || !consent.includes(':')) {
        this.#given.delete(consent);
      }
    }
    this.#save();
  }

  #save(): void {
    this.#store.setSetting(SETTING, [...this.#given]);
  }
}

function consentFor(copy: FolderCopy): string {
  return `${copy.connectionId}:${digestOf(copy)}`;
}

function digestOf({ connectionId, projectKey, requestKey, folder }: FolderCopy): string {
  return hash('sha256', JSON.stringify([connectionId, projectKey, requestKey, folder]));
}
