import { hash } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  manifestText,
  TRANSFER_BLOCK_BYTES_MAX,
  transferManifestSchema,
} from './transfer-manifest.ts';

const sha256 = (text: string) => hash('sha256', text);

function file(path: string, content = path, bytes = content.length) {
  return { path, digest: sha256(content), bytes, executable: false };
}

/** What is wrong with a folder of these files. */
function issues(...files: readonly (ReturnType<typeof file> | string)[]) {
  const entries = files.map(entry => (typeof entry === 'string' ? file(entry) : entry));
  const { error } = transferManifestSchema.safeParse({ version: 1, files: entries });
  return error?.issues.map(({ message }) => message) ?? [];
}

test('a manifest has one digest, whatever the order of its files', () => {
  const files = [file('B.txt', 'b'), file('a.txt', 'a')];
  const digests = [[], files, files.toReversed()].map(list =>
    sha256(manifestText({ files: list })),
  );
  const pair = 'ee5d89d6b4afa25056b19531c6b4d732ab79cb8052a1f7f76470843c6742ff26';
  const none = 'ad301433f67ec7108b54797ac5d7a61df8c92f62fa52ae631da3f49731576ac3';
  expect(digests).toEqual([none, pair, pair]);
});

test.each([
  '/a',
  'a//b',
  'a/',
  'a/../b',
  './a',
  'a\\b',
  'a:b',
  'a./b',
  'a /b',
  'con',
  'x/LPT1.log',
  '\ud800',
  'a\n',
])('the path %j is refused', path => {
  expect(issues(path)).toHaveLength(1);
});

test.each<[string, readonly (ReturnType<typeof file> | string)[], string[]]>([
  ['an ordinary folder', ['a b/c', 'dir/.gitignore', 'x/.gitmodules', '.github/x'], []],
  ['a content of two sizes', [file('a', 'x'), file('b', 'x', 2)], ['digest-size-mismatch']],
  ['names that differ by case', ['Readme.md', 'README.md'], ['path-case-collision']],
  ['names that differ by their accents', ['\u00e9', 'e\u0301'], ['path-case-collision']],
  ['a file that is a folder too', ['Docs', 'docs/a.md'], ['file-directory-collision']],
  ['the modules of git', ['.gitmodules'], ['git-internals-forbidden']],
  ['the folder of git', ['a/.GIT/config'], ['git-internals-forbidden']],
  ['its short name', ['GIT~1/config'], ['git-internals-forbidden']],
  ['its name with something unseen', ['.g\u200cit/config'], ['git-internals-forbidden']],
  [
    'more than 2 GiB',
    Array.from({ length: 21 }, (_, at) => file(`${at}`, `${at}`, TRANSFER_BLOCK_BYTES_MAX)),
    ['snapshot-byte-limit'],
  ],
])('%s', (_, files, found) => {
  expect(issues(...files)).toEqual(found);
});
