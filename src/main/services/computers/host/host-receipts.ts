/**
 * What became of the changes that controlling computers asked for. A receipt is written before its
 * change begins, so that a request that comes again, even after a restart, never acts twice.
 */
import { z } from 'zod';
import { isRecord, messageOf } from '../../../../shared/unknown-values.ts';
import { migrateProfileRows } from '../../store/profile-rows.ts';
import type { Store } from '../../store/store.ts';
import { RECEIPT_ROW_PREFIX } from '../../store/stored-settings.ts';

const RECEIPT_LIMIT = 500;
const RECEIPT_TTL_MS = 7 * 24 * 60 * 60 * 1000;
/** A request that is this old may still come again: its receipt never makes room for another. */
const RECEIPT_FRESH_MS = 10 * 60 * 1000;

/** Earlier versions kept all receipts together. */
const LEGACY_KEY = 'remoteControlReceipts';

const hostReceipt = z.object({
  /** It stays "running" when nobody can tell how it ended. */
  state: z.enum(['running', 'done', 'rejected']),
  /** Of the last change of its state. */
  at: z.number().min(0),
  error: z.string().exactOptional(),
  errorCode: z.string().exactOptional(),
  /** The chat that was made. */
  chatId: z.string().exactOptional(),
  /** The device that asked. Early receipts lack it, and the method. */
  peer: z.string().exactOptional(),
  method: z.string().exactOptional(),
});
export type HostReceipt = Readonly<z.infer<typeof hostReceipt>>;

interface ReceiptChange {
  /** The id of the request. */
  readonly id: string;
  readonly receipt: HostReceipt;
  /** Those that made room. */
  readonly removed: readonly string[];
}

export interface ReceiptStore {
  load(): ReadonlyMap<string, HostReceipt>;
  save(change: ReceiptChange): void;
}

export class HostReceipts {
  readonly #store: ReceiptStore;
  readonly #now: () => number;
  readonly #log: (line: string) => void;
  #receipts: ReadonlyMap<string, HostReceipt>;

  constructor(store: ReceiptStore, now: () => number, log: (line: string) => void) {
    this.#store = store;
    this.#now = now;
    this.#log = log;
    this.#receipts = store.load();
  }

  get(id: string): HostReceipt | undefined {
    return this.#receipts.get(id);
  }

  /** Only those that still count. */
  current(id: string): HostReceipt | undefined {
    return pruneHostReceipts(this.#receipts, this.#now()).get(id);
  }

  /** Whether so many requests came lately that their receipts would crowd out each other. */
  isCrowded(): boolean {
    const since = this.#now() - RECEIPT_FRESH_MS;
    return [...this.#receipts.values()].filter(({ at }) => at >= since).length >= RECEIPT_LIMIT;
  }

  /** Fails, and changes nothing, when the receipt can't be stored. */
  set(id: string, receipt: Omit<HostReceipt, 'at'>): void {
    const at = this.#now();
    const written = { ...receipt, at };
    const all = new Map(this.#receipts).set(id, written);
    const kept = pruneHostReceipts(all, at);
    const removed = kept === all ? [] : [...all.keys()].filter(key => !kept.has(key));
    this.#store.save({ id, receipt: written, removed });
    this.#receipts = kept;
  }

  /**
   * Notes how a change has ended. Its end counts also where that can't be stored: whoever asks again
   * then hears that nobody knows.
   */
  settle(id: string, receipt: Omit<HostReceipt, 'at'>): void {
    try {
      this.set(id, receipt);
    } catch (error) {
      this.#log(`remote-control host: a receipt was not saved: ${messageOf(error)}`);
    }
  }
}

/** Gives the same map when all of it still counts. */
function pruneHostReceipts(
  receipts: ReadonlyMap<string, HostReceipt>,
  now: number,
): ReadonlyMap<string, HostReceipt> {
  const living = [...receipts]
    .filter(([, { at }]) => now - at < RECEIPT_TTL_MS)
    .sort(([, one], [, other]) => other.at - one.at);
  const isFresh = ([, { method, at }]: readonly [string, HostReceipt]) =>
    method !== undefined && now - at <= RECEIPT_FRESH_MS;
  const fresh = living.filter(isFresh);
  const others = living.filter(entry => !isFresh(entry));
  const kept = [...fresh, ...others.slice(0, Math.max(0, RECEIPT_LIMIT - fresh.length))];
  return kept.length === receipts.size ? receipts : new Map(kept);
}

/** One settings row for each receipt. */
export function storedReceipts(store: Store, now: () => number): ReceiptStore {
  return {
    load: () => loadHostReceipts(store, now()),
    save({ id, receipt, removed }) {
      store.atomic(() => {
        for (const old of removed) store.deleteSetting(RECEIPT_ROW_PREFIX + old);
        if (!removed.includes(id)) store.setSetting(RECEIPT_ROW_PREFIX + id, receipt);
      });
    },
  };
}

function loadHostReceipts(store: Store, now: number): ReadonlyMap<string, HostReceipt> {
  return migrateProfileRows(store, LEGACY_KEY, RECEIPT_ROW_PREFIX, {
    readRow: readReceipt,
    readLegacy(value, preserve) {
      if (!isRecord(value)) {
        preserve();
        return [];
      }
      return Object.entries(value).map(([id, raw]) => {
        const receipt = readReceipt(raw);
        if (!receipt) preserve();
        return [id, receipt ?? unknownOutcome(raw, now)] as const;
      });
    },
    keepUnreadable: raw => unknownOutcome(raw, now),
  });

  function readReceipt(raw: unknown): HostReceipt | null {
    return hostReceipt.safeParse(raw).data ?? null;
  }
}

/** A receipt that can't be read answers that nobody knows, and never with a second execution. */
function unknownOutcome(raw: unknown, now: number): HostReceipt {
  const { at, peer, method } = isRecord(raw) ? raw : {};
  return {
    state: 'running',
    at: typeof at === 'number' && at >= 0 ? at : now,
    ...(typeof peer === 'string' && { peer }),
    ...(typeof method === 'string' && { method }),
  };
}
