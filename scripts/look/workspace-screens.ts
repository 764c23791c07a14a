/** The panel beside a task, with the folder of a small project. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { finishedTask } from './first-task.ts';
import type { Screen, Stage } from './stage.ts';

const FILES = {
  'src/prices.ts': 'export const PRICES = { bread: 2.4, milk: 1.1, apples: 3 };\n',
  'src/shop/order.ts':
    "import { PRICES } from '../prices.ts';\n\n/** What the basket costs. */\nexport function total(basket: readonly (keyof typeof PRICES)[]): number {\n  return basket.reduce((sum, item) => sum + PRICES[item], 0);\n}\n",
  'src/styles.css': 'body {\n  margin: 0;\n}\n',
  'docs/list.md':
    '# Shopping\n\n- bread\n- milk\n\n$$\\sum_{i=1}^{n} p_i \\cdot c_i$$\n\n```mermaid\ngraph LR\n  A[List] --> B{At home?}\n  B -->|no| C[Buy]\n```\n\n```ts\nconst milk = 1.1;\n```\n',
  'docs/photo.png': '',
  'package.json': '{ "name": "shop" }\n',
  'README.md': '# Shop\n',
  '.gitignore': 'node_modules\n',
  'prices.xlsx': '',
  'report.pdf': '',
};

const WRITE_BOOK = `
import sys, openpyxl
book = openpyxl.Workbook()
book.active.title = "2026"
for row in [["Item", "Price", "Count", "Total"]] + [
    [name, 1.25 * at, at, f"=B{at + 1}*C{at + 1}"]
    for at, name in enumerate(["Bread", "Milk", "Apples", "x" * 600], 1)
]:
    book.active.append(row)
for year in range(1985, 2025): book.create_sheet(f"{year}")
book.save(sys.argv[1])`;

export const WORKSPACE_SCREENS: readonly Screen[] = [
  { name: 'files', open: showFile },
  { name: 'files-menu', open: showFileMenu },
  { name: 'file-document', open: showDocument },
  { name: 'file-sheets', open: showSheets },
  { name: 'file-damaged', open: showDamaged },
  { name: 'file-find', open: findInFile },
  { name: 'files-empty', open: ({ app, t }) => app.click(t('workspace.files')) },
  { name: 'browser', open: ({ app, t }) => app.click(t('workspace.browser')) },
  { name: 'browser-page', open: browse },
  { name: 'browser-annotation', open: annotate },
  { name: 'results', open: showResults },
  { name: 'environment', open: ({ app, t }) => app.click(t('workspace.environment')) },
  { name: 'terminal', open: useTerminal },
  { name: 'terminal-empty', open: ({ app, t }) => app.click(t('workspace.terminal')) },
];

async function showFile(stage: Stage): Promise<void> {
  const { app, picked, t } = stage;
  makeProject(picked);
  await app.click(new RegExp(`^${t('composer.add')}: [^—]`));
  await app.click(t('folders.add'));
  await app.press('Escape');
  await app.click(t('workspace.files'));
  await app.click('src');
  await app.click('shop');
  await app.click('order.ts');
  await app.click('styles.css');
  await app.click({ css: '[data-tree-key$="order.ts"]' });
}

async function showDocument(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await showFile(stage);
  await app.click(t('workspace.expand'));
  await app.click('docs');
  await app.click('list.md');
  await app.see({ css: '.diagram-inline' });
}

/** More sheets than are shown, written with the application's own tools for documents. */
async function showSheets(stage: Stage): Promise<void> {
  const { app, profile, picked, t } = stage;
  await showDamaged(stage);
  const book = join(picked, 'prices.xlsx');
  execFileSync(join(profile.dataDir, 'documents/bin/tarn-python'), ['-c', WRITE_BOOK, book]);
  await app.click(t('common.retry'));
  await app.see({ css: '.sheet-tabs' });
}

/** An empty file has no sheets. */
async function showDamaged(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await showFile(stage);
  await app.click(t('workspace.expand'));
  await app.click('prices.xlsx');
  await app.see(t('files.document.failed'));
}

async function findInFile(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await showFile(stage);
  await app.click(t('workspace.expand'));
  await app.click({ css: '.cm-content' });
  await app.type(' ');
  await app.press('Control+f');
  await app.type('basket');
  await app.click(t('files.find.toggleReplace'));
}

async function showFileMenu(stage: Stage): Promise<void> {
  await showFile(stage);
  await stage.app.click({ css: '[data-tree-key$="styles.css"]' }, 'right');
}

/** The page of the model router is a real one. */
async function browse({ app, profile, t }: Stage): Promise<void> {
  await app.click(t('workspace.browser'));
  await app.click(t('browser.address'));
  await app.type(`${profile.router.url}\n`);
  // It can be marked up once it has loaded.
  await app.hover(new RegExp(`^${t('browser.annotate.start')}`));
}

async function annotate(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await browse(stage);
  await app.click(new RegExp(`^${t('browser.annotate.start')}`));
  await app.click(t('browser.annotate.surface'));
  await app.click(t('browser.annotate.text'));
  await app.click(t('browser.annotate.surface'));
  await app.type('?');
}

async function showResults(stage: Stage): Promise<void> {
  await finishedTask(stage);
  await stage.app.click(stage.t('workspace.results'));
}

/** One that has ended, and one with the colours of a program. */
async function useTerminal(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await finishedTask(stage);
  await app.click(t('workspace.terminal'));
  await app.see(t('terminal.tab', { n: 1 }));
  await app.type('exit\n');
  await app.click({ name: t('terminal.new'), within: { css: '.terminal-notice' } });
  await app.see(t('terminal.tab', { n: 2 }));
  await app.type('ls --color=always /\n');
}

/** In a repository with changes of every kind. */
function makeProject(folder: string): void {
  const write = (name: string, text: string) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  };
  for (const [name, text] of Object.entries(FILES)) write(name, text);
  const git = (...args: readonly string[]) => execFileSync('git', args, { cwd: folder });
  git('init', '--quiet', '--initial-branch=main');
  git('add', '.');
  git('-c', 'user.name=Vera', '-c', 'user.email=vera@example.test', 'commit', '-qm', 'First');
  write('src/prices.ts', FILES['src/prices.ts'].replace('3 ', '3.2 '));
  write('src/shop/basket.ts', 'export const basket = [];\n');
}
