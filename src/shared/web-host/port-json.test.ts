import { expect, test } from 'vitest';
import { decodePortJson, encodePortJson } from './port-json.ts';

test('bytes and absent values come back as they went', () => {
  const value = { a: undefined, b: [1, undefined], c: new Uint8Array([1, 2]), d: 'text' };
  const text = encodePortJson(value);
  expect(text).toContain('"\\u0000bytes":"AQI="');
  const back = decodePortJson(text);
  expect(back).toStrictEqual(value);
  expect(Object.keys(back as object)).toEqual(['a', 'b', 'c', 'd']);
  expect(decodePortJson(encodePortJson(undefined))).toBeUndefined();
});

test('an object with more than the mark stays an object', () => {
  const text = '{"\\u0000bytes":"AQI=","more":1}';
  expect(decodePortJson(text)).toEqual({ '\0bytes': 'AQI=', more: 1 });
});
