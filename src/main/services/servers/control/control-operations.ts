/** What a server that is connected directly can be asked beside the engine's own calls. */
import { isRecord } from '../../../../shared/unknown-values.ts';

export const CONTROL_PATH = '/tarn/control';
/** Takes larger bodies than the others. */
export const SKILLS_PATH = '/tarn/skills/publish';

/** Those that change nothing on the server, and so may be sent twice. */
const READ_ONLY_CONTROL_OPERATIONS = [
  'browser.view',
  'capabilities',
  'connectors.list',
  'instructions.read',
  'jobs.get',
  'jobs.list',
  'jobs.runs',
  'memory.index',
  'memory.list',
  'memory.read',
  'projects.export.manifest',
  'projects.export.read',
  'projects.git.diff',
  'projects.git.status',
  'projects.lease.status',
  'projects.list',
  'projects.manifest',
  'projects.mutation.status',
  'projects.status',
  'skills.list',
] as const;

export const CONTROL_OPERATIONS = [
  ...READ_ONLY_CONTROL_OPERATIONS,
  'attachments.put',
  'browser.action',
  'browser.clear',
  'browser.inspect',
  'connectors.prepare',
  'connectors.publish',
  'connectors.remove',
  'connectors.save',
  'jobs.activate',
  'jobs.create',
  'jobs.remove',
  'jobs.run',
  'jobs.update',
  'maintenance.info',
  'memory.write',
  'projects.abort',
  'projects.begin',
  'projects.commit',
  'projects.export.begin',
  'projects.export.release',
  'projects.git.branches',
  'projects.lease.acquire',
  'projects.lease.release',
  'projects.mutation',
  'projects.put',
  'projects.remove',
  'servers.list',
  'servers.log.read',
  'servers.start',
  'servers.stop',
  'skills.prepare',
  'skills.publish',
  'skills.remove',
  'skills.save',
  'skills.set-enabled',
] as const;
export type ControlOperation = (typeof CONTROL_OPERATIONS)[number];

/** Larger ones are not looked into: no read needs that much. */
const READ_BYTES_MAX = 64 * 1024;

/** Whether the body asks for an operation that may be sent twice. */
export function readOnlyControl(body: Uint8Array): boolean {
  if (body.byteLength > READ_BYTES_MAX) return false;
  try {
    const request: unknown = JSON.parse(new TextDecoder().decode(body));
    return (
      isRecord(request) &&
      READ_ONLY_CONTROL_OPERATIONS.some(operation => operation === request.operation)
    );
  } catch {
    return false;
  }
}
