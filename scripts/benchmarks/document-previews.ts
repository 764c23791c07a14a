/** How long the user waits to see an office document, beside LibreOffice alone. */
import { execFile, execFileSync } from 'node:child_process';
import { utimesSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { DocumentPreviews } from '../../src/main/services/documents/preview/document-previews.ts';
import { DocumentToolkit } from '../../src/main/services/documents/toolkit.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const TIMES = 5;
const REFERENCE = 'soffice --convert-to pdf';
const WRITE_DOCUMENT = `
import docx
document = docx.Document()
for number in range(200): document.add_paragraph(f"{number} " + "Lorem ipsum dolor sit amet. " * 12)
document.save("document.docx")
`;

export const firstPreview: Benchmark = {
  name: 'the first preview of a document',
  reference: REFERENCE,
  measure: () => measure({ isKnown: false }),
};

export const keptPreview: Benchmark = {
  name: 'a preview that was made before',
  reference: REFERENCE,
  measure: () => measure({ isKnown: true }),
};

async function measure({ isKnown }: { readonly isKnown: boolean }): Promise<readonly Sample[]> {
  using temporary = disposableFolder();
  const folder = temporary.path;
  const source = async () => resolve('docs-toolkit');
  const toolkit = new DocumentToolkit({ userData: folder, source });
  const { python, soffice } = await toolkit.ensure();
  execFileSync(python, ['-c', WRITE_DOCUMENT], { cwd: folder });
  const file = join(folder, 'document.docx');
  const previews = new DocumentPreviews({ toolkit, serve: join });
  const convert = () =>
    promisify(execFile)(soffice ?? 'soffice', [
      `-env:UserInstallation=file://${folder}/profile`,
      ...['--headless', '--convert-to', 'pdf', '--outdir', join(folder, 'converted'), file],
    ]);
  const show = async () => {
    const { kind } = await previews.preview(file);
    if (kind !== 'pdf') throw new Error('the document has no preview');
  };
  // Makes the profile that LibreOffice then has, as on a computer where it is in use.
  await Promise.all([convert(), show()]);
  const samples: Sample[] = [];
  for (let time = 1; time <= TIMES; time += 1) {
    if (!isKnown) utimesSync(file, time, time);
    samples.push({ ours: await timeOf(show), reference: await timeOf(convert) });
  }
  return samples;
}
