/** The checks of what is asked of another computer of the user. */
import { isValidComputerName, PEER_DEVICE_ID_PATTERN } from '../../../domain/computers/devices.ts';
import { APPROVAL_CODE_PATTERN } from '../../../domain/computers/limits.ts';
import type { RemoteControlPolicyPatch } from '../../../domain/computers/policy.ts';
import { policyPatchSchema } from '../../../domain/computers/policy-schema.ts';
import { ATTACH_BYTES_MAX, MESSAGE_ATTACHMENTS_MAX } from '../../../shared/attachments.ts';
import { choice, fail, id, str } from './ipc-validate.ts';

/** Stands before the id of an attachment that lies on the other computer already. */
export const PEER_REF_PREFIX = 'peer-ref:';

const NAME_MAX = 200;
const FILE_NAME_MAX = 255;
const FILE_TEXT_MAX = 28 * 1024 * 1024;
const PORT_METHOD_MAX = 96;
const PORT_ARGUMENTS_MAX = 16;
const URL_MAX = 8192;
const PICKED_MAX = 64;
const PATH_MAX = 4096;

export function deviceId(value: unknown): string {
  return typeof value === 'string' && PEER_DEVICE_ID_PATTERN.test(value)
    ? value
    : fail('deviceId is not a device id');
}

/** From afar nothing is allowed for a whole chat. */
export const peerDecision = choice('decision', ['once', 'reject']);

export function computerName(value: unknown): string {
  const name = str(value, 'name', NAME_MAX);
  return isValidComputerName(name) ? name : fail('name');
}

export function policyPatch(value: unknown): RemoteControlPolicyPatch {
  return policyPatchSchema.parse(value);
}

export function approvalCode(value: unknown): string {
  return typeof value === 'string' && APPROVAL_CODE_PATTERN.test(value)
    ? value
    : fail('code is not six digits');
}

/** Ids of attachments, those of the other computer with their prefix. */
export function attachmentReferences(value: unknown): readonly string[] {
  if (!Array.isArray(value) || value.length > MESSAGE_ATTACHMENTS_MAX) {
    return fail('invalid attachments');
  }
  return value.map(reference => {
    const text = str(reference, 'attachment');
    id(text.startsWith(PEER_REF_PREFIX) ? text.slice(PEER_REF_PREFIX.length) : text);
    return text;
  });
}

export function portMethod(value: unknown): string {
  return str(value, 'method', PORT_METHOD_MAX);
}

export function portArguments(value: unknown): readonly unknown[] {
  return Array.isArray(value) && value.length <= PORT_ARGUMENTS_MAX ? value : fail('arguments');
}

/** Only what a window of the other application loads. */
export function portFileUrl(value: unknown): string {
  const url = str(value, 'url', URL_MAX);
  return /^tarn-(?:file|preview):\/\//.test(url) ? url : fail('invalid url');
}

export function portFileName(value: unknown): string {
  return str(value, 'name', FILE_NAME_MAX) || 'file';
}

export function portFileData(value: unknown): string {
  const text = str(value, 'data', FILE_TEXT_MAX);
  const size = Buffer.byteLength(text, 'base64');
  return size > 0 && size <= ATTACH_BYTES_MAX ? text : fail('invalid file');
}

export function pickedPaths(value: unknown): readonly string[] {
  if (!Array.isArray(value) || value.length > PICKED_MAX) return fail('paths');
  return value.map(path => str(path, 'path', PATH_MAX));
}
