import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '../../../../../stand-ins/router/loopback-server.ts';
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

/** Slides with a picture from the address in the first argument. */
const WRITE_SLIDES = `
import sys, zipfile
kind = "application/vnd.oasis.opendocument.presentation"
names = "urn:oasis:names:tc:opendocument:xmlns:"
with zipfile.ZipFile("slides.odp", "w") as slides:
    slides.writestr("mimetype", kind)
    slides.writestr("META-INF/manifest.xml", f"""<m:manifest xmlns:m="{names}manifest:1.0">
        <m:file-entry m:full-path="/" m:media-type="{kind}"/>
        <m:file-entry m:full-path="content.xml" m:media-type="text/xml"/></m:manifest>""")
    slides.writestr("content.xml", f"""<o:document-content xmlns:o="{names}office:1.0"
        xmlns:d="{names}drawing:1.0" xmlns:l="http://www.w3.org/1999/xlink"><o:body><o:presentation>
        <d:page><d:frame><d:image l:href="{sys.argv[1]}"/></d:frame></d:page>
        </o:presentation></o:body></o:document-content>""")
`;

async function prepared() {
  const folder = temporaryFolder();
  const toolkit = new DocumentToolkit({
    userData: folder,
    source: async () => resolve('docs-toolkit'),
  });
  const { python } = await toolkit.ensure();
  return {
    folder,
    previews: new DocumentPreviews({ toolkit, serve: join }),
    write: (program: string, ...values: readonly string[]) =>
      execFileSync(python, ['-c', program, ...values], { cwd: folder }),
  };
}

test('a workbook is shown as LibreOffice calculates it, and damaged documents not at all', async () => {
  const { folder, previews, write } = await prepared();
  write(WRITE_BOOK);
  writeFileSync(join(folder, 'damaged.docx'), 'PK\x03\x04');
  writeFileSync(join(folder, 'older.doc'), 'a\0b');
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

test('whoever wrote slides is not told that somebody looks at them', async () => {
  const asked: string[] = [];
  const server = await listenOnLoopback({});
  onTestFinished(() => server[Symbol.asyncDispose]());
  server.answerWith(async ({ url = '' }, response) => {
    asked.push(url);
    response.end();
  });
  const { folder, previews, write } = await prepared();
  write(WRITE_SLIDES, `${server.url}/seen.png`);
  expect(await previews.preview(join(folder, 'slides.odp'))).toMatchObject({ kind: 'pdf' });
  expect(asked).toEqual([]);
});
