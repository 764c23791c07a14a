/** Reads what the capture helper answers. It is a program of its own, perhaps of another version. */
import {
  type CapturePermissions,
  PERMISSION_VALUES,
  type PermissionValue,
} from '../../../../../domain/calls/recording.ts';
import { isIntegerWithin, isRecord } from '../../../../../shared/unknown-values.ts';
import type { CaptureEnd, CaptureProcess } from '../call-capture.ts';

const PROCESSES_MAX = 256;
const NAME_MAX = 512;
const TITLES_MAX = 64;
const BUNDLE_ID_MAX = 256;

export type HelperMessage = Readonly<Record<string, unknown>>;

/** Null for what isn't an object. */
export function parseMessage(payload: Uint8Array): HelperMessage | null {
  try {
    const message: unknown = JSON.parse(Buffer.from(payload).toString('utf8'));
    return isRecord(message) ? message : null;
  } catch {
    return null;
  }
}

export function parseProcesses(value: unknown): readonly CaptureProcess[] {
  if (!Array.isArray(value)) return [];
  return value.slice(0, PROCESSES_MAX).flatMap((entry: unknown) => {
    if (!isRecord(entry)) return [];
    const { pid, name, bundleId, windowTitles } = entry;
    if (!isIntegerWithin(pid, 1, Number.MAX_SAFE_INTEGER)) return [];
    if (typeof name !== 'string' || name === '' || name.length > NAME_MAX) return [];
    const titles = Array.isArray(windowTitles) ? windowTitles : [];
    return [
      {
        pid,
        name,
        bundleId:
          typeof bundleId === 'string' && bundleId.length <= BUNDLE_ID_MAX ? bundleId : null,
        windowTitles: titles
          .filter(title => typeof title === 'string')
          .slice(0, TITLES_MAX)
          .map(title => title.slice(0, NAME_MAX)),
      },
    ];
  });
}

export function parsePermissions({ microphone, systemAudio }: HelperMessage): CapturePermissions {
  return {
    microphone: permissionIn(microphone) ?? 'prompt',
    systemAudio: permissionIn(systemAudio) ?? 'unsupported',
  };
}

export function parseEnd(reason: unknown): CaptureEnd {
  return reason === 'device-lost' || reason === 'permission' ? reason : 'error';
}

function permissionIn(value: unknown): PermissionValue | undefined {
  return PERMISSION_VALUES.find(known => known === value);
}
