/** Collections that a profile keeps as one settings row for each item: the prefix, then its id. */
import type { Store } from './store.ts';
import { UNREADABLE_SUFFIX } from './stored-settings.ts';

/** How a service understands its rows. A raw value is undefined when its text is not JSON. */
export interface ProfileRowReaders<Row> {
  /** Null for a value that cannot be read; `markUnreadable` for one that was read only in part. */
  readRow(raw: unknown, id: string, markUnreadable: () => void): Row | null;
  /** The items of the older single row; `preserve` when it holds more than what was found. */
  readLegacy(value: unknown, preserve: () => void): Iterable<readonly [id: string, row: Row]>;
  /** Joins what a damaged row still tells with the same item of the older row. */
  repairPartialRow?(raw: unknown, current: Row | undefined, legacy: Row): Row;
  /** Stands in for a row that cannot be read and that nothing replaces; it is not written. */
  keepUnreadable?(raw: unknown): Row;
}

/**
 * Gives the items of a collection by id, after moving those that an older build kept together in one
 * row under `legacyKey`. What cannot be read is copied before it is replaced or deleted.
 */
export function migrateProfileRows<Row>(
  store: Store,
  legacyKey: string,
  prefix: string,
  readers: ProfileRowReaders<Row>,
): Map<string, Row> {
  return store.atomic(() => {
    const { rows, unreadable } = readRows(store, prefix, readers);
    if (store.settingKeys(legacyKey).includes(legacyKey)) {
      moveLegacyRows(store, legacyKey, prefix, readers, { rows, unreadable });
      store.deleteSetting(legacyKey);
    }
    for (const [id, raw] of unreadable) {
      if (rows.has(id)) store.quarantineSetting(prefix + id);
      else if (readers.keepUnreadable) rows.set(id, readers.keepUnreadable(raw));
    }
    return rows;
  });
}

interface StoredRows<Row> {
  readonly rows: Map<string, Row>;
  /** The raw values that were not read or only in part, by id. */
  readonly unreadable: Map<string, unknown>;
}

function readRows<Row>(
  store: Store,
  prefix: string,
  readers: ProfileRowReaders<Row>,
): StoredRows<Row> {
  const rows = new Map<string, Row>();
  const unreadable = new Map<string, unknown>();
  for (const key of store.settingKeys(prefix)) {
    if (key.endsWith(UNREADABLE_SUFFIX)) continue;
    const id = key.slice(prefix.length);
    const raw = store.getSetting(key, undefined);
    const row = readers.readRow(raw, id, () => unreadable.set(id, raw));
    if (row === null) unreadable.set(id, raw);
    else rows.set(id, row);
  }
  return { rows, unreadable };
}

function moveLegacyRows<Row>(
  store: Store,
  legacyKey: string,
  prefix: string,
  readers: ProfileRowReaders<Row>,
  { rows, unreadable }: StoredRows<Row>,
): void {
  const legacy = store.getSetting(legacyKey, undefined);
  let preserve = legacy === undefined;
  const legacyRows =
    legacy === undefined
      ? []
      : readers.readLegacy(legacy, () => {
          preserve = true;
        });
  for (const [id, legacyRow] of legacyRows) {
    const damaged = unreadable.has(id);
    if (rows.has(id) && !damaged) continue;
    let row = legacyRow;
    if (damaged) {
      const raw = unreadable.get(id);
      store.quarantineSetting(prefix + id);
      if (readers.repairPartialRow) {
        row = readers.repairPartialRow(raw, rows.get(id), legacyRow);
        // The repair may have left out some of either.
        if (raw !== undefined) preserve = true;
      }
    }
    store.setSetting(prefix + id, row);
    unreadable.delete(id);
    rows.set(id, row);
  }
  if (preserve) store.quarantineSetting(legacyKey);
}
