/** Whole numbers as binary file formats have them, each with its width in bytes, the lowest byte first. */
export function littleEndian(...numbers: readonly (readonly [2 | 4, number])[]): Buffer {
  const bytes = Buffer.alloc(numbers.reduce((length, [width]) => length + width, 0));
  let at = 0;
  for (const [width, number] of numbers) at = bytes.writeUIntLE(number, at, width);
  return bytes;
}
