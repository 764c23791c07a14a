import { expect, test } from 'vitest';
import { composeSkill, parseSkill, skillDraftProblem, toSkillName } from './skill-text.ts';

test.each([
  [
    '---\nname: weekly-report \ndescription: >\n  first\n  second\n---\nBody\n',
    ['weekly-report', 'first second', 'Body', ''],
  ],
  [
    '---\r\nname: Weekly Report\r\ndescription: |-\r\n  first\r\n  second\r\n---\r\nx',
    [null, 'first\nsecond', 'x', ''],
  ],
  [
    "---\ndescription: 'it''s'\nallowed-tools:\n  - Bash\nname: a\n---  \n",
    ['a', "it's", '', 'allowed-tools:\n  - Bash'],
  ],
  ['---\n---\nname: a\n---\nx', [null, '', '---\n---\nname: a\n---\nx', '']],
  ['--- \nname: a\n---\nx', [null, '', '--- \nname: a\n---\nx', '']],
])('%j is read', (text, [name, description, body, extra]) => {
  expect(parseSkill(text)).toEqual({ name, description, body, extra });
});

test('what is written can be read again, with the lines that are not ours', () => {
  const draft = { name: 'a', description: 'Кофе:\n "без"  молока', body: '\n# Body\n' };
  const text = composeSkill(draft, 'license: MIT\n');
  expect(parseSkill(text)).toEqual({
    name: 'a',
    description: 'Кофе: "без" молока',
    body: '# Body',
    extra: 'license: MIT',
  });
});

test('a name that looks like a number or a truth value is written as a text', () => {
  const lines = ['2024', 'true', 'report'].map(
    name => composeSkill({ name, description: 'b', body: 'c' }).split('\n')[1],
  );
  expect(lines).toEqual(['name: "2024"', 'name: "true"', 'name: report']);
});

test.each([
  [{ name: 'A' }, 'name'],
  [{ description: 'x'.repeat(1025), body: '' }, 'description'],
  [{ body: ' ' }, 'body'],
  [{ body: 'x'.repeat(64_000) }, 'size'],
  [{}, null],
])('%j has the problem %j', (change, problem) => {
  const draft = { name: 'a', description: 'b', body: 'c', ...change };
  expect(skillDraftProblem(draft)).toBe(problem);
});

test.each([
  ['Café Notes', 'cafe-notes'],
  ['Weekly Report!', 'weekly-report'],
  ['Отчёт', null],
])('%s becomes %s', (text, name) => {
  expect(toSkillName(text)).toBe(name);
});
