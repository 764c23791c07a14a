import type { OfferedTools } from '../../services/agent/agent-options.ts';
import type { ShellPlatform } from '../shell-platform.ts';

/** Those that a task can switch on and this computer has. */
export function offeredTools({ web }: Pick<ShellPlatform, 'web'>): OfferedTools {
  return { browser: web !== undefined, computerUse: true, servers: true, terminal: true };
}
