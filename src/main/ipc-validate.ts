/** The checks of what pages and controlling computers send. Their failures name the field. */
const HOST_PATH_MAX = 1024;

/** A refused value; its message is the reason, which the caller may read. */
export class IpcValidationError extends Error {
  override readonly name = 'IpcValidationError';
}

export function fail(message: string): never {
  throw new IpcValidationError(message);
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function str(value: unknown, name: string, max = 4096): string {
  if (typeof value === 'string' && value.length <= max) return value;
  return fail(`${name} must be a string ≤ ${max}`);
}

export function hostPath(value: unknown, name = 'path'): string {
  const path = str(value, name, HOST_PATH_MAX);
  if (path.trim() === '' || path.includes('\0')) return fail(`${name} is not a path`);
  return path;
}
