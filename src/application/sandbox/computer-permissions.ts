/** What the system has to let agents do before they can use the programs of this computer. */
import type { HostPermission, HostPermissions } from '../../domain/sandbox/sandbox-state.ts';

export interface ComputerPermission {
  /** As the introduction and the system's settings know it. */
  readonly id: 'screen' | 'accessibility';
  readonly state: Exclude<HostPermission, 'not-applicable'>;
}

/** Only those that this system has. */
export function computerPermissions({
  screenRecording,
  accessibility,
}: HostPermissions): readonly ComputerPermission[] {
  const all = [
    { id: 'screen', state: screenRecording },
    { id: 'accessibility', state: accessibility },
  ] as const;
  return all.flatMap(({ id, state }) => (state === 'not-applicable' ? [] : [{ id, state }]));
}

export function lacksPermission(permissions: HostPermissions): boolean {
  return computerPermissions(permissions).some(({ state }) => state === 'missing');
}
