import { expect, test } from 'vitest';
import { compileGlob, fileFilter } from './globs.ts';

test.each([
  ['*.md', ['a.md', 'docs/a.md'], ['a.mdx', 'amd']],
  ['docs/*.md', ['docs/a.md'], ['x/docs/a.md', 'docs/sub/a.md']],
  ['**/test', ['test', 'a/test', 'a/b/test/x'], ['atest', 'a/test2']],
  ['src/**/*.ts', ['src/a.ts', 'src/a/b/c.ts'], ['lib/src/a.ts']],
  ['./build/', ['build', 'build/out.txt', 'a/build/x'], ['rebuild']],
  ['?.(c)', ['ж.(c)', '😀.(c)'], ['ab.(c)', '/.(c)']],
  ['*a?*.b*', ['xa1.b', 'd/aaa.bc'], ['xa.b', 'a1/.b']],
  [`${'*a'.repeat(20)}*b`, [`${'a'.repeat(20)}b`], ['a'.repeat(200)]],
  [`${'**/'.repeat(30)}x`, ['a/b/x'], [`${'a/'.repeat(60)}y`]],
])('the glob %s', (glob, matching, others) => {
  const pattern = compileGlob(glob);
  expect([...matching, ...others].filter(path => pattern?.test(path))).toEqual(matching);
});

test.each([
  ['', '*.log', ['a.txt']],
  [' , ', '', ['a.txt', 'x/y.log']],
  ['*.log, *.txt', 'x', ['a.txt']],
  ['./', '', []],
])('including "%s" and excluding "%s"', (include, exclude, passing) => {
  expect(['a.txt', 'x/y.log'].filter(fileFilter(include, exclude))).toEqual(passing);
});
