/** Whether a path is one of those that a snapshot skipped, or lies in a folder that it skipped. */
export function skippedPaths(skipped: readonly string[] = []): (file: string) => boolean {
  const paths = new Set(skipped);
  if (paths.size === 0) return () => false;
  return file => {
    if (paths.has(file)) return true;
    for (let end = file.indexOf('/'); end >= 0; end = file.indexOf('/', end + 1)) {
      if (paths.has(file.slice(0, end))) return true;
    }
    return false;
  };
}
