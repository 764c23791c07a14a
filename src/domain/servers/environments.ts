/** What runs and lies on servers: projects, models, and the environments of managed ones. */
import { z } from 'zod';
import { remoteIdSchema } from '../../shared/remote-input-schema.ts';
import type { RouterModel } from '../account/router-records.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from './server-tasks.ts';
import { transferDigestSchema, transferIdSchema } from './transfer-manifest.ts';

/** One engine of a managed server, which works on one project. */
export const environmentSchema = z
  .strictObject({
    id: remoteIdSchema,
    projectId: remoteIdSchema,
    /** Grows whenever the environment is started anew. */
    generation: z.int().min(1),
    status: z.enum([
      'queued',
      'preparing',
      'ready',
      'running',
      'stopping',
      'stopped',
      'quarantined',
    ]),
    isolation: z.enum(['bubblewrap', 'firecracker']),
    endpointPath: z.string().max(512).nullable(),
    directory: z.literal(MANAGED_WORKSPACE_DIRECTORY),
    /** Why it was stopped or put into quarantine. */
    reason: z.string().max(256).nullable(),
    /** The manifest of the project as it was when the environment began. */
    inputDigest: transferDigestSchema,
    /** What the cloud charges it to. */
    taskScopeId: transferIdSchema.exactOptional(),
    preparedImageId: transferIdSchema.exactOptional(),
  })
  .readonly();
export type RemoteEnvironment = z.infer<typeof environmentSchema>;

export const managedProjectSchema = z
  .strictObject({
    id: remoteIdSchema,
    directory: z.literal(MANAGED_WORKSPACE_DIRECTORY),
    name: z.string().max(200),
    inputDigest: transferDigestSchema,
  })
  .readonly();

export const managedModelSchema = z
  .strictObject({
    providerId: z.string().min(1).max(128),
    modelId: z.string().min(1).max(200),
    name: z.string().max(200),
  })
  .readonly();

export interface RemoteProjectEntry {
  readonly id: string;
  readonly directory: string;
  readonly name: string;
  /** Only managed servers tell it. */
  readonly inputDigest?: string;
}

/** A conversation on a server, which need not be a chat of this computer. */
export interface ServerSessionEntry {
  readonly id: string;
  readonly title: string;
  readonly updatedAt: number;
}

export interface RemoteModelEntry {
  readonly providerId: string;
  readonly modelId: string;
  readonly name: string;
  /** Only of servers that are connected directly: they use the account's own models. */
  readonly info?: RouterModel;
}
