/**
 * Reads the TOML of other programs' settings. It is lenient: dates and whatever else we have no
 * value for stay texts. The first fault ends the reading.
 */
import { isRecord } from '../../../../../shared/unknown-values.ts';
import { basicString, literalString, readString } from './toml-strings.ts';
import { TomlText } from './toml-text.ts';

type TomlValue = string | number | boolean | TomlValue[] | TomlTable;
export interface TomlTable {
  [key: string]: TomlValue;
}

/** As keys they would reach into every object of this process. */
const RESERVED: readonly string[] = ['__proto__', 'constructor', 'prototype'];
/** A date and its time stay together. */
const BARE_VALUE = /(?:[A-Za-z\d_+\-.:]| (?=\d\d:))+/y;
const NUMBER = /^[+-]?[\d_.eE+-]+$/;

export function parseToml(source: string): TomlTable {
  const text = new TomlText(source);
  const root: TomlTable = {};
  let table = root;
  while (true) {
    text.skipBlank();
    if (text.isAtEnd) return root;
    if (text.skip('[[')) table = appendedTable(text, root);
    else if (text.skip('[')) table = namedTable(text, root);
    else readPair(text, table);
    text.take(/[ \t]*(?:#[^\n]*)?/y);
    if (!text.isAtEnd) text.expect('\n', 'expected end of line');
  }
}

function namedTable(text: TomlText, root: TomlTable): TomlTable {
  const key = readKey(text);
  text.expect(']', 'expected ]');
  return walk(text, root, key);
}

function appendedTable(text: TomlText, root: TomlTable): TomlTable {
  const key = readKey(text);
  text.expect(']]', 'expected ]');
  const { table, name } = placeOf(text, root, key);
  if (!Object.hasOwn(table, name)) table[name] = [];
  const list = table[name];
  if (!Array.isArray(list)) return text.fail('not an array');
  const added: TomlTable = {};
  list.push(added);
  return added;
}

function readPair(text: TomlText, into: TomlTable): void {
  const key = readKey(text);
  text.expect('=', 'expected =');
  text.skipSpaces();
  const value = readValue(text);
  const { table, name } = placeOf(text, into, key);
  if (Object.hasOwn(table, name)) text.fail('duplicate key');
  table[name] = value;
}

/** The segments of a dotted key, with the white space around them. */
function readKey(text: TomlText): readonly string[] {
  const segments: string[] = [];
  do {
    text.skipSpaces();
    segments.push(readSegment(text));
    text.skipSpaces();
  } while (text.skip('.'));
  return segments;
}

function readSegment(text: TomlText): string {
  if (text.skip('"')) return basicString(text);
  if (text.skip("'")) return literalString(text, 'unterminated key');
  return text.take(/[A-Za-z\d_-]+/y) || text.fail('expected a key');
}

/** Where the last segment of a key belongs. */
function placeOf(text: TomlText, from: TomlTable, key: readonly string[]) {
  const table = walk(text, from, key.slice(0, -1));
  const name = key.at(-1) ?? '';
  if (RESERVED.includes(name)) text.fail('reserved key');
  return { table, name };
}

/** Makes the tables that are missing. A list stands for its last table. */
function walk(text: TomlText, from: TomlTable, key: readonly string[]): TomlTable {
  let table = from;
  for (const segment of key) {
    if (RESERVED.includes(segment)) text.fail('reserved key');
    if (!Object.hasOwn(table, segment)) table[segment] = {};
    const value = table[segment];
    const next = Array.isArray(value) ? value.at(-1) : value;
    if (!isTable(next)) return text.fail('not a table');
    table = next;
  }
  return table;
}

function isTable(value: TomlValue | undefined): value is TomlTable {
  return isRecord(value);
}

function readValue(text: TomlText): TomlValue {
  const string = readString(text);
  if (string !== undefined) return string;
  if (text.skip('[')) return readArray(text);
  if (text.skip('{')) return readInlineTable(text);
  return bareValue(text.take(BARE_VALUE) || text.fail('expected a value'));
}

function readArray(text: TomlText): TomlValue[] {
  const values: TomlValue[] = [];
  while (true) {
    text.skipBlank();
    if (text.skip(']')) return values;
    values.push(readValue(text));
    text.skipBlank();
    if (text.skip(']')) return values;
    text.expect(',', 'expected , or ]');
  }
}

function readInlineTable(text: TomlText): TomlTable {
  const table: TomlTable = {};
  text.skipSpaces();
  if (text.skip('}')) return table;
  while (true) {
    readPair(text, table);
    text.skipSpaces();
    if (text.skip('}')) return table;
    text.expect(',', 'expected , or }');
  }
}

function bareValue(token: string): TomlValue {
  if (token === 'true' || token === 'false') return token === 'true';
  const digits = token.replaceAll('_', '');
  const number = NUMBER.test(token) && digits !== '' ? Number(digits) : Number.NaN;
  return Number.isFinite(number) ? number : token;
}
