import type { LinuxPackage } from '../../../domain/updates/release-feed.ts';
import { execCollect } from '../sandbox/child-process.ts';

const TIMEOUT_MS = 10_000;

const QUESTIONS: readonly (readonly [LinuxPackage, ...string[]])[] = [
  ['deb', 'dpkg', '-S'],
  ['rpm', 'rpm', '-qf'],
];

/** The kind of package that a program of this computer belongs to; null when it belongs to none. */
export async function packageOwner(program: string): Promise<LinuxPackage | null> {
  for (const [kind, ...question] of QUESTIONS) {
    const { code } = await execCollect([...question, program], { timeoutMs: TIMEOUT_MS });
    if (code === 0) return kind;
  }
  return null;
}
