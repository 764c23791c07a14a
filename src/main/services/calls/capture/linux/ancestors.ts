import { readFile } from 'node:fs/promises';

/** No real family is that old. */
const GENERATIONS_MAX = 64;

/** The parent first. Without the process that is everybody's ancestor. */
export async function ancestorsOf(
  pid: number,
  generations = GENERATIONS_MAX,
): Promise<readonly number[]> {
  const ancestors: number[] = [];
  for (let child = pid; ancestors.length < generations; ) {
    const status = await readFile(`/proc/${child}/status`, 'utf8').catch(() => '');
    const parent = Number(/^PPid:\s*(\d+)/m.exec(status)?.[1] ?? 0);
    if (parent <= 1) break;
    ancestors.push(parent);
    child = parent;
  }
  return ancestors;
}
