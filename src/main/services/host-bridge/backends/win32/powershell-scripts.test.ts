import { execFile } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { Language, type Node, Parser } from 'web-tree-sitter';

const FOLDER = resolve(import.meta.dirname, '../../../../../../host-bridge-scripts');
const SCRIPTS = readdirSync(FOLDER).filter(name => name.endsWith('.ps1'));
const GRAMMAR = createRequire(import.meta.url).resolve(
  'tree-sitter-powershell/tree-sitter-powershell.wasm',
);

test.each(SCRIPTS)('%s is what PowerShell 5 can read', async name => {
  const bytes = readFileSync(join(FOLDER, name));
  const text = new TextDecoder().decode(bytes);
  await Parser.init();
  const parser = new Parser().setLanguage(await Language.load(GRAMMAR));
  const tree = parser.parse(text);
  expect(tree && faultsIn(tree.rootNode)).toEqual([]);
  // Without a mark at its begin, it takes other letters than ASCII for those of an old code page.
  const hasMark = bytes.subarray(0, 3).toString('hex') === 'efbbbf';
  expect(hasMark || bytes.every(byte => byte < 128)).toBe(true);
});

test.each(SCRIPTS)('the C# in %s compiles', async name => {
  const text = readFileSync(join(FOLDER, name), 'utf8');
  const code = /@'\r?\n([^']*)\n'@/.exec(text)?.[1];
  const folder = await mkdtemp(join(tmpdir(), 'interop-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'interop.cs'), code ?? '');
  // The compiler of PowerShell 5 knows version 5 of the language.
  const options = ['-langversion:5', '-warnaserror', '-target:library', 'interop.cs'];
  await promisify(execFile)('mcs', options, { cwd: folder });
});

function faultsIn(node: Node): readonly string[] {
  if (node.isError || node.isMissing) return [`line ${node.startPosition.row + 1}: ${node.text}`];
  return node.hasError ? node.children.flatMap(child => (child ? faultsIn(child) : [])) : [];
}
