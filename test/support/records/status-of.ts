import { get } from 'node:http';

/** `path` asks a proxy for another address than its own. */
export function statusOf(
  url: string,
  { path, ...headers }: Readonly<Record<string, string>>,
): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    get(url, { headers, ...(path !== undefined && { path }) }, response => {
      response.resume();
      resolve(response.statusCode);
    }).on('error', reject);
  });
}
