import { expect, onTestFinished, test } from 'vitest';
import type { DocumentPreview } from '../../../src/domain/documents/document-preview.ts';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';
import type { ViewerWindow } from './file-viewer.fixture.tsx';

declare const viewer: ViewerWindow;

async function open(path: string, answer: DocumentPreview | null) {
  const opened = await openComponentPage(new URL('./file-viewer.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction(() => 'viewer' in window);
  const answers = (next: DocumentPreview | null) =>
    page.evaluate(given => {
      viewer.scripted.answers['files.documentPreview'] = given ?? new Error('gone');
    }, next);
  await answers(answer);
  await page.evaluate(file => viewer.show(file, ''), path);
  return {
    page,
    answers,
    show: (hidden: boolean) =>
      page.evaluate(([file, hides]) => viewer.show(file, '', { hidden: hides }), [
        path,
        hidden,
      ] as const),
    asked: () => page.evaluate(() => viewer.scripted.argumentsOf('files.documentPreview').length),
  };
}

test('a document is asked for again while the tools are prepared, and only while it is seen', async () => {
  const { page, answers, show, asked } = await open('/a.docx', {
    kind: 'none',
    reason: 'preparing',
  });
  await page.getByText('Preparing document previews').waitFor();
  await stopClock(page);
  await show(true);
  await page.clock.runFor(20_000);
  expect(await asked()).toBe(1);
  await show(false);
  await answers({ kind: 'none', reason: 'failed', detail: 'It is damaged' });
  await page.clock.runFor(5000);
  await page.getByText('It is damaged').waitFor();
  expect(await asked()).toBe(2);

  await answers({ kind: 'pdf', url: 'about:blank' });
  await show(true);
  await show(false);
  await page.locator('iframe[title="a.docx"]').waitFor();
});

const HOW = 'documents: some packages are missing; install them with: sudo apt install';
const lacking = (detail: string) => ({ kind: 'none', reason: 'unavailable', detail }) as const;

test('what has no preview can be seen elsewhere, and tried again where that may help', async () => {
  const { page, answers } = await open('/a.docx', null);
  const cases: readonly [string, DocumentPreview | null, retries: number][] = [
    ['Could not read it', null, 1],
    ['This document cannot be shown here', { kind: 'none', reason: 'unsupported' }, 0],
    ['Document previews are unavailable', { kind: 'none', reason: 'unavailable' }, 1],
    ['Install them: sudo apt install python3-docx', lacking(`${HOW} python3-docx`), 1],
    ['could not be prepared: no Python', lacking('documents: no Python'), 1],
    ['Could not show the document', { kind: 'none', reason: 'failed' }, 1],
  ];
  for (const [words, answer, retries] of cases) {
    await answers(answer);
    await page.evaluate(() => viewer.refresh());
    await page.getByText(words).waitFor();
    const ways = page.locator('.viewer-actions');
    await ways.getByRole('button', { name: 'Open in another app' }).waitFor();
    expect(await ways.getByRole('button', { name: 'Retry' }).count()).toBe(retries);
  }
});

test('the sheets of a workbook are reached with the keyboard', async () => {
  const sheet = (name: string, ...row: string[]) => ({ name, rows: [row], truncated: false });
  const [first, last] = [sheet('One', '1'), sheet('Three', ...Array(28).fill('3'))];
  const { page, answers } = await open('/a.xlsx', {
    kind: 'sheet',
    sheets: [first, { name: 'Two', rows: [], truncated: true }, last],
    omittedSheets: 8,
  });
  await page.getByText('Sheets in preview: 3. Omitted sheets: 8.').waitFor();
  await page.getByRole('tab', { name: 'One' }).click();
  await page.keyboard.press('ArrowRight');
  await page.getByText('The preview may omit rows').waitFor();
  await page.getByRole('tabpanel', { name: 'Two' }).getByText('Empty table').waitFor();
  await page.keyboard.press('End');
  await page.getByRole('columnheader', { name: 'AB' }).waitFor();

  await answers({ kind: 'sheet', sheets: [last, first] });
  await page.evaluate(() => viewer.refresh());
  await page.getByRole('tab', { name: 'Three', selected: true }).waitFor();
  await page.keyboard.press('ArrowLeft');
  await page.getByRole('tab', { name: 'One', selected: true }).waitFor();
});

test('the document of another computer is fetched from there', async () => {
  const fixture = new URL('./document-elsewhere.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const document = opened.page.frameLocator('iframe[title="letter.docx"]');
  await document.getByText('tarn-preview://there/letter.html on office').waitFor();
});
