import { expect, test } from 'vitest';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';

const folders = ['/work', '/work/plans', '/workshop'].map(path => ({ path, mode: 'rw' }) as const);

test('a new task loses a folder with all in it once it is certain that it was taken back', async () => {
  const { app, answers } = await startScriptedWindow({
    'folders.revoke': new VerdalError('host-call-outcome-unknown'),
    'folders.list': ['/work', '/workshop'],
  });
  app.store.patch({ draftSettings: { ...DEFAULT_TASK_SETTINGS, folders } });
  const left = () => app.store.get().draftSettings.folders.map(({ path }) => path);

  await expect(app.folderGrants.revokeFolder('/work')).rejects.toThrow('outcome-unknown');
  expect(await app.folderGrants.reconcileFolderRevocation('/work')).toBe(false);
  expect(left()).toHaveLength(3);
  answers['folders.list'] = ['/workshop'];
  expect(await app.folderGrants.reconcileFolderRevocation('/work')).toBe(true);
  expect(left()).toEqual(['/workshop']);
});
