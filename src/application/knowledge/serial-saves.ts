/**
 * Saves edits one after another, each once: by a button, and again as the editor goes. What was typed
 * during a save stays an edit.
 */
import type { FileDraftStore } from '../workspace/file-draft-store.ts';

interface PendingSave {
  readonly text: string;
  readonly done: Promise<boolean>;
}

const pendingSaves = new WeakMap<FileDraftStore, Map<string, PendingSave>>();

/** Answers whether the text was saved. One that is no longer the edit isn't. */
export function saveSerially(
  store: FileDraftStore,
  key: string,
  text: string,
  save: (text: string) => Promise<boolean>,
): Promise<boolean> {
  const saves = pendingSaves.get(store) ?? new Map<string, PendingSave>();
  pendingSaves.set(store, saves);
  const previous = saves.get(key);
  if (previous?.text === text) return previous.done;

  const run = async () => {
    await previous?.done.catch(() => {});
    const draft = store.get(key);
    if (draft?.text !== text) return false;
    const running = store.beginSave(key, draft);
    try {
      const isSaved = await save(text);
      if (isSaved) running.saved();
      return isSaved;
    } finally {
      running.finish();
    }
  };
  const own: PendingSave = {
    text,
    done: run().finally(() => {
      if (saves.get(key) === own) saves.delete(key);
    }),
  };
  saves.set(key, own);
  return own.done;
}

/**
 * For an edit that nobody looks at any more. Agents write their notes at any time: a text that has
 * changed since the editing began stays, and so does the edit.
 */
export function saveUnlessOvertaken(
  store: FileDraftStore,
  key: string,
  text: string,
  file: {
    readonly read: () => Promise<string | null>;
    readonly write: (text: string) => Promise<boolean>;
  },
): Promise<boolean> {
  return saveSerially(store, key, text, async pending => {
    const base = store.get(key)?.base;
    return (await file.read()) === base && file.write(pending);
  });
}

/** Waits for all saves of the text; answers whether any of them was made. */
export async function awaitSerialSaves(store: FileDraftStore, key: string): Promise<boolean> {
  let isSaved = false;
  for (;;) {
    const pending = pendingSaves.get(store)?.get(key);
    if (!pending) return isSaved;
    isSaved = (await pending.done.catch(() => false)) || isSaved;
  }
}
