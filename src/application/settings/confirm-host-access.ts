import { portErrorMessage } from '../../domain/ports/port-errors.ts';
import type { SandboxPort } from '../ports/app-ports.ts';

/** What earlier versions answer: their confirmation holds for whatever task comes next. */
const TAKES_NO_OPERATION = 'invalid call: too many arguments';

/** Lets one operation start a task without isolation; false when the user refused. */
export async function confirmHostAccessCompat(
  sandbox: Pick<SandboxPort, 'confirmHostAccess'>,
  operation: string,
): Promise<'scoped' | 'legacy' | false> {
  try {
    return (await sandbox.confirmHostAccess(operation)) && 'scoped';
  } catch (error) {
    if (portErrorMessage(error) !== TAKES_NO_OPERATION) throw error;
    return (await sandbox.confirmHostAccess()) && 'legacy';
  }
}
