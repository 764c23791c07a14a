/** Where the agent of a chat works on a server that is connected directly. */
import { z } from 'zod';
import { remoteDirectorySchema, remoteIdSchema } from '../../../../shared/remote-input-schema.ts';

export const serverTargetSchema = z.object({
  connectionId: remoteIdSchema,
  directory: remoteDirectorySchema,
});
export type ServerTarget = z.infer<typeof serverTargetSchema>;
