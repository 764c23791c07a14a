/** The file that a call is about. */
export function namedFile({ filePath, path }: Readonly<Record<string, unknown>>) {
  return [filePath, path].find(value => typeof value === 'string');
}
