import { expect, test } from 'vitest';
import { isExecutableFile } from './executable-files.ts';

test('a program is known by its last extension, however it is disguised', () => {
  const names = ['run.Sh', 'tool.lnk ', 'C:\\a\\Report.pdf.EXE. ', '/apps/Notes.app/', '.sh'];
  expect(names.filter(isExecutableFile)).toEqual(names);
  const documents = ['Report.PDF', 'notes.txt.', 'exe', 'setup.exe/readme', 'a.shx'];
  expect(documents.filter(isExecutableFile)).toEqual([]);
});
