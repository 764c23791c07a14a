/** What a server that is connected directly tells of itself. */
import { z } from 'zod';

/** Where it stands with its own updates. */
export const remoteServerInfoSchema = z
  .strictObject({
    version: z.string().min(1).max(100),
    /** The version to which it moves. */
    target: z.string().min(1).max(100).nullable(),
    phase: z.enum([
      'current',
      'downloading',
      'waiting',
      'switching',
      'checking',
      'committed',
      'failed',
      'rollback',
    ]),
    checkedAt: z.int().nullable(),
  })
  .readonly();
export type RemoteServerInfo = z.infer<typeof remoteServerInfoSchema>;

/** What managed servers tell in its place. */
export const MANAGED_VERSION = '0';

/** Newer servers may tell more. */
export const remoteCapabilitiesSchema = z
  .object({
    version: z.string().min(1).max(100),
    browser: z.boolean(),
    connectors: z.boolean(),
    schedules: z.boolean(),
    skills: z.boolean().default(false),
    memory: z.boolean().default(false),
    /** Whether it takes skills and connectors in the form in which this computer publishes them. */
    featurePublish: z.boolean().exactOptional(),
    runtime: z
      .strictObject({ platform: z.literal('linux'), arch: z.enum(['x64', 'arm64']) })
      .readonly()
      .exactOptional(),
  })
  .readonly();
export type RemoteCapabilities = z.infer<typeof remoteCapabilitiesSchema>;
