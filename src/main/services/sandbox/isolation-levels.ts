import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import type { Isolation, TaskNetwork } from '../../../domain/tasks/task-settings.ts';
import type { DriverCapabilities } from './sandbox-driver.ts';

export type FallbackWarning = NonNullable<
  Extract<SandboxState, { kind: 'unsupported' }>['warning']
>;

/** No driver of this computer serves the level. */
export class IsolationLevelError extends Error {
  override readonly name = 'IsolationLevelError';
  readonly level: Isolation;

  constructor(level: Isolation, os: NodeJS.Platform) {
    const needsWindows = level === 'vm' && os !== 'win32';
    super(needsWindows ? 'isolation-vm-requires-windows' : 'isolation-level-unavailable');
    this.level = level;
  }
}

/** The level that may stand in for another one when the user agrees. */
export function fallbackLevel(level: Isolation, os: NodeJS.Platform): Isolation | null {
  return level === 'vm' && os === 'win32' ? 'process' : null;
}

/** What the user loses with a driver that can't keep its guests to the task's network. */
export function fallbackWarning(
  { enforcedEgress }: DriverCapabilities,
  network: TaskNetwork | undefined,
): FallbackWarning | undefined {
  const restricted = network !== undefined && network.mode !== 'full';
  return restricted && !enforcedEgress ? 'egress-advisory' : undefined;
}
