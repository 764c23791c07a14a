import type { OsFamily } from '../../shell/shell.ts';

export interface DictationDeps {
  readonly os: OsFamily;
  /** Has the focused control do what this entry of the system's menu does. */
  readonly sendAction: (action: 'startDictation:') => Promise<void>;
  /** Whether it worked. */
  readonly pressKeys: (chord: 'win+h') => Promise<boolean>;
}

/** Starts or ends the system's own dictation; false where there is none that could be reached. */
export async function setSystemDictation(on: boolean, deps: DictationDeps): Promise<boolean> {
  if (deps.os === 'linux') return false;
  try {
    // The same keys open its panel and close it.
    if (deps.os === 'win32') return await deps.pressKeys('win+h');
    // macOS ends its dictation by itself.
    if (on) await deps.sendAction('startDictation:');
    return true;
  } catch {
    return false;
  }
}
