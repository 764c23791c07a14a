import { existsSync, mkdirSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { ExecResult } from '../../sandbox/sandbox-driver.ts';
import type { ToolkitState } from '../document-kit.ts';
import { DocumentPreviews } from './document-previews.ts';
import { PREVIEW_CACHE_LIMIT } from './preview-cache.ts';

const KIT = { id: 'kit', python: '', binDir: '', soffice: '/usr/bin/soffice' };
const READY: ToolkitState = { kind: 'ready', kit: KIT };

/** The toolkit's runs wait until the test gives their answers. */
function previewsOver(state: ToolkitState = READY) {
  const root = temporaryFolder();
  const previewsDir = join(root, 'previews');
  const runs: { file: string; folder: string; end: (result: Partial<ExecResult>) => void }[] = [];
  const log: string[] = [];
  let preparations = 0;
  const previews = new DocumentPreviews({
    toolkit: {
      previewsDir,
      current: () => (state.kind === 'ready' ? state.kit : null),
      status: () => state,
      ensure: () => Promise.reject(new Error(`no kit: ${++preparations}`)),
      prepareRoot: async () => {},
    },
    serve: (folder, name) => `${folder}/${name}`,
    log: line => log.push(line),
    run: (_, file, folder) =>
      new Promise(resolve => {
        const end = (result: Partial<ExecResult>) =>
          resolve({ code: 0, stdout: '', stderr: '', timedOut: false, ...result });
        runs.push({ file, folder, end });
      }),
  });
  return {
    previews,
    previewsDir,
    runs,
    log,
    preparations: () => preparations,
    document(name: string) {
      const file = join(root, name);
      writeFileSync(file, name);
      return file;
    },
    /** The next run makes a PDF file. */
    async draw() {
      await expect.poll(() => runs.length).toBeGreaterThan(0);
      const run = runs.shift();
      if (run) writeFileSync(join(run.folder, 'a.pdf'), '');
      run?.end({ stdout: 'a word before\n{"kind": "pdf", "path": "a.pdf"}\n' });
      return run?.file;
    },
  };
}

test.each<[string, ToolkitState, object]>([
  ['is preparing', { kind: 'absent' }, { reason: 'preparing' }],
  [
    'could not be prepared',
    { kind: 'error', message: 'e'.repeat(501) },
    { reason: 'unavailable', detail: 'e'.repeat(500) },
  ],
])('while the toolkit %s, a preview starts its preparation', async (_, state, answer) => {
  const { previews, preparations } = previewsOver(state);
  expect(await previews.preview('/a.docx')).toEqual({ kind: 'none', ...answer });
  expect(preparations()).toBe(1);
});

test('each version of a document is drawn once, and two documents at a time', async () => {
  const { previews, document, runs, draw } = previewsOver();
  const files = ['a.docx', 'b.docx', 'c.docx'].map(document);
  const [first = ''] = files;
  const shown = Promise.all([...files, first].map(file => previews.preview(file)));
  await expect.poll(() => runs.length).toBe(2);
  await nextTurn();
  expect(runs.length).toBe(2);
  const drawn = [await draw(), await draw(), await draw()];
  expect(drawn.toSorted()).toEqual(files);
  const [one, , , same] = await shown;
  expect(one).toMatchObject({ kind: 'pdf', url: expect.stringMatching(/\/[0-9a-f]{32}\/a\.pdf$/) });
  expect(same).toEqual(one);
  expect(await previews.preview(first)).toEqual(one);

  utimesSync(first, 1, 1);
  const [touched] = await Promise.all([previews.preview(first), draw()]);
  expect(touched).not.toEqual(one);
});

test.each<[string, Partial<ExecResult>, string]>([
  ['that fails', { code: 1, stderr: 'a\nb\nc\nd\n' }, 'b c d'],
  ['that takes too long', { code: null, timedOut: true }, 'timed out'],
  ['whose file is missing', { stdout: '{"kind":"pdf","path":"b.pdf"}' }, 'preview file missing'],
])('a run %s is told, and done again when asked again', async (_, result, detail) => {
  const { previews, document, runs, draw, log } = previewsOver();
  const file = document('a.docx');
  const shown = previews.preview(file);
  await expect.poll(() => runs.length).toBe(1);
  const run = runs.shift();
  run?.end(result);
  expect(await shown).toEqual({ kind: 'none', reason: 'failed', detail });
  expect(existsSync(run?.folder ?? '')).toBe(false);
  expect(log).toEqual('code' in result ? [`documents: preview of a.docx failed: ${detail}`] : []);
  const [again] = await Promise.all([previews.preview(file), draw()]);
  expect(again).toMatchObject({ kind: 'pdf' });
});

test('the oldest previews go when there are too many, but none that is being shown', async () => {
  const { previews, previewsDir, document, draw, runs } = previewsOver();
  const busy = previews.preview(document('busy.docx'));
  await expect.poll(() => runs.length).toBe(1);
  const [held] = runs.splice(0);
  utimesSync(held?.folder ?? '', 1, 1);
  for (let index = 1; index < PREVIEW_CACHE_LIMIT; index += 1) {
    mkdirSync(join(previewsDir, `${index}`));
    utimesSync(join(previewsDir, `${index}`), index + 1, index + 1);
  }
  await Promise.all([previews.preview(document('new.docx')), draw()]);
  await expect.poll(() => readdirSync(previewsDir).length).toBe(PREVIEW_CACHE_LIMIT);
  expect(existsSync(join(previewsDir, '1'))).toBe(false);
  held?.end({ stdout: '{"kind":"none","reason":"no preview"}' });
  expect(await busy).toEqual({ kind: 'none', reason: 'unsupported', detail: 'no preview' });
});

test.each([
  ['..\\report.docx', 'report.docx'],
  ['a<b>.docx', 'a_b_.docx'],
  ['', 'document'],
])('a file of a server named "%s" is copied as "%s", once', async (name, copy) => {
  const { previews, previewsDir, draw } = previewsOver();
  const bytes = Buffer.from('bytes');
  const [shown, file] = await Promise.all([previews.previewCopy(name, bytes), draw()]);
  expect(file).toMatch(new RegExp(`-copies/[0-9a-f]{32}/${copy}$`));
  const { ino } = statSync(file ?? '');
  expect(await previews.previewCopy(name, bytes)).toEqual(shown);
  expect(statSync(file ?? '').ino).toBe(ino);
  expect(readdirSync(`${previewsDir}-copies`)).toHaveLength(1);
});
