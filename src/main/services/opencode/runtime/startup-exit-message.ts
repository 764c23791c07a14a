/** Tells why an engine ended before it was ready, as far as its last words show it. */
import type { DriverCapabilities } from '../../sandbox/sandbox-driver.ts';

const DENIAL = /\b(?:EPERM|EACCES)\b|operation not permitted|permission denied/i;
const QUOTED_PATH = /(['"])([^\n]+?)\1/;

export function startupExitMessage(
  code: number | null,
  output: readonly string[],
  driver: DriverCapabilities['id'],
  os: NodeJS.Platform = process.platform,
): string {
  const denial = output.map(line => DENIAL.exec(line)).find(match => match !== null);
  if (!denial || os !== 'darwin') {
    return code === null ? 'agent-startup-exited' : `agent-startup-exited: ${code}`;
  }
  const path = QUOTED_PATH.exec(denial.input.slice(denial.index))?.[2];
  const target = path === undefined ? '' : `: ${path}`;
  const refusal = driver === 'process' ? 'agent-sandbox-access-denied' : 'agent-host-access-denied';
  return `${refusal}${target}`;
}
