/** The list of what controlling computers did here, or were refused. */
import type { RemoteControlAuditEntry } from '../../../../domain/computers/remote-control.ts';

const AUDIT_KEY = 'remoteControlAudit';
const AUDIT_MAX = 2000;
const AUDIT_AGE_MS = 90 * 24 * 60 * 60 * 1000;
const AUDIT_REPEAT_MS = 60_000;

export interface AuditStore {
  get(key: string, fallback: unknown): unknown;
  set(key: string, value: unknown): void;
}

export class AuditLog {
  readonly #store: AuditStore;
  readonly #now: () => number;
  /** When what comes by the hundred was last written, by what it is. */
  readonly #repeated = new Map<string, number>();

  constructor(store: AuditStore, now: () => number) {
    this.#store = store;
    this.#now = now;
  }

  /** The newest first. */
  list(): readonly RemoteControlAuditEntry[] {
    const stored = this.#store.get(AUDIT_KEY, []);
    return Array.isArray(stored) ? stored : [];
  }

  /**
   * The same refusal is written once a minute, and so is whatever shares a `kind`: nobody can push
   * the others out of the list with it.
   */
  add(entry: RemoteControlAuditEntry, kind?: string): void {
    if (this.#isRepeated(entry, kind)) return;
    const oldest = this.#now() - AUDIT_AGE_MS;
    const kept = this.list().filter(({ at }) => at >= oldest);
    this.#store.set(AUDIT_KEY, shortened([entry, ...kept]));
  }

  #isRepeated({ at, deviceId, method, result, code }: RemoteControlAuditEntry, kind?: string) {
    if (result === 'ok' && kind === undefined) return false;
    const key = JSON.stringify([deviceId, kind ?? method, result, code]);
    const last = this.#repeated.get(key);
    if (last !== undefined && at - last < AUDIT_REPEAT_MS) return true;
    if (this.#repeated.size >= AUDIT_MAX) this.#repeated.clear();
    this.#repeated.set(key, at);
    return false;
  }
}

/** What was refused goes first: whoever may do nothing here can't push out what others did. */
function shortened(
  entries: readonly RemoteControlAuditEntry[],
): readonly RemoteControlAuditEntry[] {
  if (entries.length <= AUDIT_MAX) return entries;
  const refused = entries.findLastIndex(({ result }, index) => index > 0 && result === 'rejected');
  return entries.toSpliced(refused, 1).slice(0, AUDIT_MAX);
}
