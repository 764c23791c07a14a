import { expect, test } from 'vitest';
import { canonicalJson } from './canonical-json.ts';
import { digestOf } from './node/digest.ts';

/** RFC 8785, sections 3.2.2 and 3.2.3 with appendix B. */
test.each([
  [
    '{"numbers":[333333333.33333329,1E30,4.50,2e-3,0.000000000000000000000000001],"string":"\\u20ac$\\u000F\\u000aA\'\\u0042\\u0022\\u005c\\\\\\"\\/","literals":[null,true,false]}',
    '{"literals":[null,true,false],"numbers":[333333333.3333333,1e+30,4.5,0.002,1e-27],"string":"€$\\u000f\\nA\'B\\"\\\\\\\\\\"/"}',
  ],
  [
    '{"\\u20ac":"Euro Sign","\\r":"Carriage Return","\\ufb33":"Hebrew Letter Dalet With Dagesh","1":"One","\\ud83d\\ude00":"Emoji: Grinning Face","\\u0080":"Control","\\u00f6":"Latin Small Letter O With Diaeresis"}',
    '{"\\r":"Carriage Return","1":"One","\u0080":"Control","ö":"Latin Small Letter O With Diaeresis","€":"Euro Sign","😀":"Emoji: Grinning Face","\ufb33":"Hebrew Letter Dalet With Dagesh"}',
  ],
  ['{"9":1,"10":2,"a":{"b":1,"B":[]}}', '{"10":2,"9":1,"a":{"B":[],"b":1}}'],
  [
    '[-0,1e21,999999999999999900000,0.000001,1e-7,9007199254740994,5e-324]',
    '[0,1e+21,999999999999999900000,0.000001,1e-7,9007199254740994,5e-324]',
  ],
])('writes %s in one way', (text, canonical) => {
  expect(canonicalJson(JSON.parse(text))).toBe(canonical);
});

test('what has no JSON form reads null, and is told from nothing', () => {
  const values = [undefined, Number.NaN, Number.NEGATIVE_INFINITY];
  expect(canonicalJson({ values, left: undefined })).toBe(
    '{"left":null,"values":[null,null,null]}',
  );
});

test('a value is refused that lies deeper than 32 levels', () => {
  const nested = (levels: number, value: unknown): unknown =>
    levels === 0 ? value : [nested(levels - 1, value)];
  expect(canonicalJson(nested(32, []))).toHaveLength(66);
  expect(() => canonicalJson(nested(33, 1))).toThrow('remote-payload-too-deep');
});

test('the digest is that of the text in UTF-8', () => {
  // printf '{"a":"€","b":1}' | sha256sum
  const digest = '2c6fbbec1f6bfa5ea5d93187c7f6960ae2fbc3f05c442ebb923b9a6777b85c76';
  expect(digestOf({ b: 1, a: '€' })).toBe(digest);
});
