import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DocumentToolkit } from '../toolkit.ts';
import { DocumentPreviews } from './document-previews.ts';

/** Written as agents do it, so that no formula has a result yet. */
const WRITE_BOOK = `
import openpyxl
book = openpyxl.Workbook()
for row in [[2], [3], ["=A1*A2"]]: book.active.append(row)
for number in range(39): book.create_sheet(f"{number}")
book["0"]["A600"] = book["1"]["BZ1"] = "far"
book.save("book.xlsx")
`;

test('a workbook is shown as LibreOffice calculates it, and damaged documents not at all', async () => {
  const folder = temporaryFolder();
  const toolkit = new DocumentToolkit({
    userData: folder,
    source: async () => resolve('docs-toolkit'),
  });
  const { python } = await toolkit.ensure();
  execFileSync(python, ['-c', WRITE_BOOK], { cwd: folder });
  writeFileSync(join(folder, 'damaged.docx'), 'PK\x03\x04');
  writeFileSync(join(folder, 'older.doc'), 'a\0b');
  const previews = new DocumentPreviews({ toolkit, serve: join });
  const [book, ...damaged] = await Promise.all(
    ['book.xlsx', 'damaged.docx', 'older.doc'].map(name => previews.preview(join(folder, name))),
  );
  expect(book).toMatchObject({ sheets: { length: 32, 0: { rows: [['2'], ['3'], ['6']] } } });
  expect(book).toHaveProperty('omittedSheets', 8);
  // What lies beyond a gap is left out too.
  const cut = book?.kind === 'sheet' ? book.sheets.filter(({ truncated }) => truncated) : [];
  expect(cut.map(({ name }) => name)).toEqual(['0', '1']);
  const failure = { reason: 'failed', detail: expect.stringContaining('is damaged') };
  expect(damaged).toMatchObject([failure, failure]);
});
