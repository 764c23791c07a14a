/** What callers say about the user's servers. */
import { z } from 'zod';
import {
  type RemoteConnectionInput,
  remoteConnectionInputSchema,
} from '../../../domain/servers/remote-connections.ts';
import {
  type RemoteConnectorInput,
  remoteConnectorInputSchema,
} from '../../../domain/servers/server-connector-input.ts';
import {
  type RemoteJobChange,
  type RemoteJobDraft,
  remoteJobChangeSchema,
  remoteJobDraftSchema,
  remoteRevisionSchema,
} from '../../../domain/servers/server-jobs.ts';
import {
  TRANSFER_FILES_MAX,
  transferDigestSchema,
  transferIdSchema,
  transferPathSchema,
} from '../../../domain/servers/transfer-manifest.ts';
import { APPROVAL_MODES, type ApprovalMode } from '../../../domain/tasks/task-settings.ts';
import { remoteDirectorySchema, remoteIdSchema } from '../../../shared/remote-input-schema.ts';
import { remoteSkillNamesSchema, skillNameSchema } from '../../../shared/skill-schema.ts';
import { hostPath, id, integer, oneOf, str, uuid } from './ipc-validate.ts';

const pathsSchema = z.array(transferPathSchema).max(TRANSFER_FILES_MAX);

/** The id of a connection, or of an environment on a server. */
export function remote(value: unknown): string {
  return remoteIdSchema.parse(value);
}

/** What the user sets up for the agents of a server. */
export function serverConnector(value: unknown): RemoteConnectorInput {
  return remoteConnectorInputSchema.parse(value);
}

/** An imported command of this computer. */
export function localConnector(value: unknown): string {
  return id(str(value, 'connectorId', 64), 'connectorId');
}

export function serverSkillName(value: unknown): string {
  return skillNameSchema.parse(value);
}

export function serverSkillNames(value: unknown): readonly string[] {
  return remoteSkillNamesSchema.parse(value);
}

/** A folder on a server; whether it is the user's is found out there. */
export function serverDirectory(value: unknown): string {
  return remoteDirectorySchema.parse(value);
}

export function approvals(value: unknown): ApprovalMode {
  return oneOf(value, APPROVAL_MODES, 'approvals');
}

/** What the user does with a chat of the cloud, which may cost something. */
export function cloudAction(value: unknown): 'fork' | 'duplicate' {
  return oneOf(value, ['fork', 'duplicate'], 'action');
}

/** The shorter id of a project, a quote, a region or an image. */
export function transfer(value: unknown): string {
  return transferIdSchema.parse(value);
}

/** Files of a folder that was copied to a server. */
export function transferPaths(value: unknown): readonly string[] {
  return pathsSchema.parse(value);
}

/** The id of what the cloud keeps. */
export function storedObject(value: unknown): string {
  return transferDigestSchema.parse(value);
}

export function remoteConnectionInput(value: unknown): RemoteConnectionInput {
  return remoteConnectionInputSchema.parse(value);
}

export function jobDraft(value: unknown): RemoteJobDraft {
  return remoteJobDraftSchema.parse(value);
}

export function jobChange(value: unknown): RemoteJobChange {
  return remoteJobChangeSchema.parse(value);
}

/** Of a job, as the caller has last seen it. */
export function revision(value: unknown): number {
  return remoteRevisionSchema.parse(value);
}

export function generation(value: unknown): number {
  return integer(value, 1, Number.MAX_SAFE_INTEGER, 'invalid generation');
}

/** A budget, in whole millionths of a rouble. */
export function micros(value: unknown): number {
  return integer(value, 1, Number.MAX_SAFE_INTEGER, 'invalid budget');
}

/** A project's folder, or the id of one that has a name. */
export function projectPathOrId(value: unknown): string {
  return hostPath(value, 'projectPath');
}

/** The id of a server in the account. */
export function serverId(value: unknown): string {
  return uuid(value, 'serverId');
}

export function workspaceId(value: unknown): string {
  return uuid(value, 'workspaceId');
}
