/** How services read and write single settings rows of the profile. */
import type { Store } from './store.ts';

/** The JSON value as it lies there: whoever reads it checks its shape. */
export function readProfileSetting(store: Store, key: string, fallback: unknown): unknown {
  return store.getSetting(key, fallback);
}

/** Says at the call that a schema of the caller's own comes next. */
export const readRawProfileSetting = readProfileSetting;

export function saveProfileSetting(store: Store, key: string, value: unknown): void {
  store.setSetting(key, value);
}
