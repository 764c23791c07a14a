import { onTestFinished } from 'vitest';
import { disposableFolder } from './disposable-folder.ts';

/** The path of a new folder that lasts as long as the running test. */
export function temporaryFolder(): string {
  const folder = disposableFolder();
  onTestFinished(() => folder.remove());
  return folder.path;
}
