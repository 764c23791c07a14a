import { expect, test } from 'vitest';
import { expandCommand, matchingCommands } from './expand-command.ts';

const command = (name: string, template = '') => ({ id: name, name, description: '', template });
const expanded = (template: string, typed: string) =>
  expandCommand(typed, [command('do', template)])?.text;

test.each([
  ['all that follows, over lines', 'Do: $ARGUMENTS', '/do\none\n two', 'Do: one\n two'],
  ['nothing, when nothing follows', 'Do: $ARGUMENTS', '/do', 'Do: '],
  ['words by their place, and none for a missing one', '$2-$1-$3-$10', '/do a b', 'b-a--'],
  ['words in quotes as one', '$1|$2', `/do "my file.txt" 'in English'`, 'my file.txt|in English'],
  ['escaped quotes', '$1', String.raw`/do "a \"b\" \\ C:\dir"`, String.raw`a "b" \ C:\dir`],
  ['a quote that never ends as a sign', '$1|$2', '/do "a b', '"a|b'],
  ['an argument as it is, even one like a placeholder', '$1 $2', '/do $2 $&', '$2 $&'],
  ['nothing for what only resembles a placeholder', '$0 $ARGUMENTS_', '/do a', '$0 $ARGUMENTS_'],
])('a template takes %s', (_, template, typed, text) => {
  expect(expanded(template, typed)).toBe(text);
});

test.each(['/Do it', ' /do it', '/done', '/do/it', 'do'])('%j is sent as it stands', typed => {
  expect(expanded('Done', typed)).toBeUndefined();
});

test.each([
  ['blank', '$1 ', '/do'],
  ['too long', '$ARGUMENTS '.repeat(1800), `/do ${'x'.repeat(1_000_000)}`],
  ['too long by the end of its template', '$1 and more', `/do ${'x'.repeat(200_000)}`],
])('a request that comes out %s is refused', (_, template, typed) => {
  expect(() => expanded(template, typed)).toThrow('command-expansion-invalid');
});

test('commands are offered by the beginning of their names, until the name has ended', () => {
  const commands = ['review', 'Rewrite', ...'abcdefghij'].map(name => command(name));
  const offered = (typed: string) => matchingCommands(typed, commands)?.map(({ name }) => name);
  expect(offered('/')).toHaveLength(10);
  expect(offered('/rE')).toEqual(['review', 'Rewrite']);
  expect(offered('/x')).toEqual([]);
  expect(['/review ', 'a /re', ''].map(offered)).toEqual([undefined, undefined, undefined]);
});
