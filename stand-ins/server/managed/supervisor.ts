/** The user's own server with a program that keeps its tasks apart. */
import { z } from 'zod';
import {
  transferDigestSchema,
  transferIdSchema,
} from '../../../src/domain/servers/transfer-manifest.ts';
import { remoteIdSchema } from '../../../src/shared/remote-input-schema.ts';
import { parsed } from '../answer.ts';
import { isAuthorized, type ServerSecrets } from '../server-kind.ts';
import type { ManagedRules } from './managed-server.ts';

export const allocationSchema = z.strictObject({
  requestId: transferIdSchema,
  projectId: remoteIdSchema,
  inputDigest: transferDigestSchema,
  sourceEnvironmentId: transferIdSchema.exactOptional(),
  clonePurpose: z.enum(['resume', 'fork']).exactOptional(),
});

export function supervisorRules(secrets: ServerSecrets): ManagedRules {
  return {
    isolation: 'bubblewrap',
    admits: request => isAuthorized(request, secrets.password),
    allocation: body => parsed(allocationSchema, body),
    operations: [],
  };
}
