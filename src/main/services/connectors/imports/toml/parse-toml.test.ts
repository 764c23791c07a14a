import { parse } from 'smol-toml';
import { expect, test } from 'vitest';
import { parseToml } from './parse-toml.ts';

const ORDINARY = `# settings of an agent
model = "large"
"quoted key" = 'C:\\tools'
limits = { turns = 12, cost = 0.5, nested.deep = [1, 2] }
words = [
  "one", # with a comment
  'two',
]

[mcp_servers.docs]
command = "npx"
args = ["-y", "@scope/docs", "--label=\\u00e9\\t\\"x\\""]
env.KEY = """
first \\
  second
third"""

[mcp_servers."with space"]
url = 'https://example.org/mcp'
enabled = false
timeout = 1_000
ratio = -1.5e3

[[profiles]]
name = "a"
[profiles.extra]
raw = '''
no \\escape'''
[[profiles]]
name = "b"
quote = """"q""""
`;

test.each([
  ['as files usually are', ORDINARY],
  ['with the line ends of Windows', ORDINARY.replaceAll('\n', '\r\n')],
  ['empty', '\n# nothing\n'],
])('reads a file %s', (_, source) => {
  expect(parseToml(source)).toEqual(parse(source.replaceAll('\r', '')));
});

test('keeps what it has no value for as a text', () => {
  const source = 'a = 1979-05-27 07:32:00\nb = 0x1F\nc = inf\nd = abc\ne = +7\nf = 1e999';
  expect(parseToml(source)).toEqual({
    a: '1979-05-27 07:32:00',
    b: '0x1F',
    c: 'inf',
    d: 'abc',
    e: 7,
    f: '1e999',
  });
});

test('lets a second header add to a table', () => {
  expect(parseToml('[a.b]\nx = 1\n[a]\ny = 2\n[a.b]\nz = 3')).toEqual({
    a: { b: { x: 1, z: 3 }, y: 2 },
  });
});

test.each([
  ['a = 1\n\n[a]\n', 'not a table at line 3'],
  ['[a]\n[[a]]', 'not an array at line 2'],
  ['[a]\nx = 1\n[a]\nx = 2', 'duplicate key at line 4'],
  ['a.b = 1\na = 2', 'duplicate key at line 2'],
  ['[x]\n"__proto__".y = 1', 'reserved key at line 2'],
  ['a = { constructor = 1 }', 'reserved key at line 1'],
  ['[[prototype]]', 'reserved key at line 1'],
  ['a = 1\nb = "open\nc = 2', 'unterminated string at line 2'],
  ['a = """\n\n', 'unterminated string at line 3'],
  ['a = """x""""""', 'too many closing quotes at line 1'],
  ["'a = 1", 'unterminated key at line 1'],
  ['a = "\\x"', 'bad escape at line 1'],
  ['a = "\\U00110000"', 'bad escape at line 1'],
  ['a\nb = 1', 'expected = at line 1'],
  ['a =\n', 'expected a value at line 1'],
  ['= 1', 'expected a key at line 1'],
  ['a = { b = 1, }', 'expected a key at line 1'],
  ['a = { b = 1\n}', 'expected , or } at line 1'],
  ['a = [1\n 2]', 'expected , or ] at line 2'],
  ['[a\n', 'expected ] at line 1'],
  ['[[a]', 'expected ] at line 1'],
  ['a = 1 b = 2', 'expected end of line at line 1'],
])('names the fault of %j and its line', (source, fault) => {
  expect(() => parseToml(source)).toThrow(`TOML: ${fault}`);
  expect({}).not.toHaveProperty('y');
});
