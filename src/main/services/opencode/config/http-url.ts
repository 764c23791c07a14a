const HTTP_URL = /^https?:\/\/\S+$/;

/** Whether the engine can reach a provider or a tool server there. */
export function isHttpUrl(value: unknown): value is string {
  return typeof value === 'string' && HTTP_URL.test(value);
}
