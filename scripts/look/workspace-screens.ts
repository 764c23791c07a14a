/** The panel beside a task, with the folder of a small project. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Screen, Stage } from './stage.ts';

const FILES = {
  'src/prices.ts': 'export const PRICES = { bread: 2.4, milk: 1.1, apples: 3 };\n',
  'src/shop/order.ts':
    "import { PRICES } from '../prices.ts';\n\n/** What the basket costs. */\nexport function total(basket: readonly (keyof typeof PRICES)[]): number {\n  return basket.reduce((sum, item) => sum + PRICES[item], 0);\n}\n",
  'src/styles.css': 'body {\n  margin: 0;\n}\n',
  'docs/list.md': '# Shopping\n\n- bread\n- milk\n',
  'docs/photo.png': '',
  'package.json': '{ "name": "shop" }\n',
  'README.md': '# Shop\n',
  '.gitignore': 'node_modules\n',
  'prices.xlsx': '',
  'report.pdf': '',
};

export const WORKSPACE_SCREENS: readonly Screen[] = [
  { name: 'files', open: showFile },
  { name: 'files-menu', open: showFileMenu },
  { name: 'files-empty', open: ({ app, t }) => app.click(t('workspace.files')) },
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

async function showFileMenu(stage: Stage): Promise<void> {
  await showFile(stage);
  await stage.app.click({ css: '[data-tree-key$="styles.css"]' }, 'right');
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
