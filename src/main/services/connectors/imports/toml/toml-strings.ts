import type { TomlText } from './toml-text.ts';

const ESCAPED: Readonly<Record<string, string>> = {
  b: '\b',
  t: '\t',
  n: '\n',
  f: '\f',
  r: '\r',
  '"': '"',
  '\\': '\\',
};
const CODE_POINT_MAX = 0x10ffff;

/** The string that begins here; none when something else does. */
export function readString(text: TomlText): string | undefined {
  if (text.skip('"""')) return multiLine(text, '"');
  if (text.skip("'''")) return multiLine(text, "'");
  if (text.skip('"')) return basicString(text);
  if (text.skip("'")) return literalString(text, 'unterminated string');
  return undefined;
}

/** Its opening quote is read already. */
export function basicString(text: TomlText): string {
  let value = '';
  while (true) {
    value += text.take(/[^"\\\n]*/y);
    if (text.skip('"')) return value;
    if (!text.skip('\\')) return text.fail('unterminated string');
    value += escaped(text);
  }
}

/** Its opening quote is read already. */
export function literalString(text: TomlText, unterminated: string): string {
  const value = text.take(/[^'\n]*/y);
  text.expect("'", unterminated);
  return value;
}

function multiLine(text: TomlText, quote: '"' | "'"): string {
  // One or two quotes in a row are the string's own.
  const content = quote === '"' ? /[^"\\]+|"{1,2}(?!")/y : /[^']+|'{1,2}(?!')/y;
  text.skip('\n');
  let value = '';
  while (!text.skip(quote.repeat(3))) {
    if (text.isAtEnd) return text.fail('unterminated string');
    value += quote === '"' && text.skip('\\') ? continued(text) : text.take(content);
  }
  for (let more = 0; more < 2 && text.skip(quote); more++) value += quote;
  return text.next === quote ? text.fail('too many closing quotes') : value;
}

/** A backslash before white space joins the lines. */
function continued(text: TomlText): string {
  return text.take(/[ \t\n]+/y) === '' ? escaped(text) : '';
}

/** What a backslash and the characters after it stand for. */
function escaped(text: TomlText): string {
  const code = text.take(/u[\da-fA-F]{4}|U[\da-fA-F]{8}/y);
  if (code !== '') {
    const point = Number.parseInt(code.slice(1), 16);
    return point > CODE_POINT_MAX ? text.fail('bad escape') : String.fromCodePoint(point);
  }
  const character = ESCAPED[text.next];
  if (character === undefined) return text.fail('bad escape');
  text.skip(text.next);
  return character;
}
