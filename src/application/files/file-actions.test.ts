import { expect, test } from 'vitest';
import { type Answers, openScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { remoteWorkspacePath } from '../../domain/servers/remote-workspace-path.ts';
import type { FileActions } from './file-actions.ts';
import { fileBadgeKind } from './file-badge-kind.ts';

async function windowWith(answers: Answers) {
  const window = await openScriptedWindow(answers);
  const { fileActions, store } = window.app;
  return { ...window, fileActions, notice: () => store.get().ui.toast };
}

test.each([
  ['opens', '/work/plan.md', true, undefined],
  ['has no program', '/work/plan.odt', false, 'files.notOpened'],
  ['is a program', '/work/install.sh', false, 'files.programNotRun'],
  ['is gone', '/work/plan.md', new Error('no such file or folder'), 'files.unavailable'],
])('the user learns what became of a file that %s', async (_, path, answer, key) => {
  const { fileActions, notice } = await windowWith({ 'files.open': answer });
  expect(await fileActions.openFile(path)).toBe(answer === true);
  expect(notice()?.key).toBe(key);
});

test("a server's file is saved in place of being opened, and a cancelled dialog says nothing", async () => {
  const { fileActions, answers, notice } = await windowWith({ 'files.saveCopy': null });
  const path = remoteWorkspacePath('chat-1', 'plan.md');
  expect([await fileActions.openFile(path), notice()]).toEqual([false, null]);
  answers['files.saveCopy'] = '/home/plan.md';
  expect(await fileActions.openFile(path)).toBe(true);
  expect(notice()).toMatchObject({ key: 'files.copySaved', params: { path: '/home/plan.md' } });
});

test('files that could not be attached are counted, and a failed dialog attaches nothing', async () => {
  const { fileActions, notice } = await windowWith({ 'sandbox.pickFiles': new Error('no dialog') });
  await fileActions.attachFiles([new File([], 'empty.txt'), new File([], 'empty.md')]);
  expect(notice()).toMatchObject({
    key: 'composer.attachPartial',
    params: { attached: 0, total: 2 },
  });
  expect(await fileActions.pickFiles()).toEqual([]);
  expect(notice()).toMatchObject({ text: 'no dialog', kind: 'error' });
});

test.each<[string, (actions: FileActions) => Promise<unknown>]>([
  ['sandbox.pickFiles', actions => actions.pickFiles()],
  ['sandbox.pickFolder', actions => actions.pickFolder()],
  ['files.saveCopy', actions => actions.saveCopy('/work/plan.md')],
  ['files.open', actions => actions.openFile('/work/plan.md')],
  ['files.showInFolder', actions => actions.showInFolder('/work/plan.md')],
])('a double click asks for %s once, and a later click again', async (method, press) => {
  const { fileActions, argumentsOf } = await windowWith({ [method]: new Error('refused') });
  await Promise.all([press(fileActions), press(fileActions)]);
  await press(fileActions);
  expect(argumentsOf(method)).toHaveLength(2);
});

test('a file is told by its name', () => {
  const kinds = {
    'Report.PDF': 'pdf',
    'costs.xlsx': 'sheet',
    'costs.csv': 'sheet',
    'talk.pptx': 'slides',
    'run.log': 'doc',
    'site.tar.gz': 'archive',
    'index.html': 'code',
    Dockerfile: 'code',
    'song.mp3': 'other',
  };
  expect(Object.keys(kinds).map(fileBadgeKind)).toEqual(Object.values(kinds));
});
