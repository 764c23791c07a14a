import { type FamilyParsers, optional } from '../argument-parser.ts';
import { hostAccessOperation } from '../validators/host-access-operation.ts';
import { bool } from '../validators/ipc-validate.ts';

export const SANDBOX_ARGUMENTS = {
  state: [],
  hostPermissions: [],
  isolationLevels: [],
  recreate: [],
  reinstallHarness: [],
  restart: [],
  fixFirewall: [],
  pickFolder: [],
  pickFiles: [optional(imagesOnly)],
  pickFilesBatch: [optional(imagesOnly)],
  confirmHostAccess: [optional(hostAccessOperation)],
} as const satisfies FamilyParsers<'sandbox'>;

function imagesOnly(value: unknown): boolean {
  return bool(value, 'images');
}
