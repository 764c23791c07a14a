/** Where the agent of a chat works on a server that is connected directly. */
import { z } from 'zod';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';

export const serverTargetSchema = z.object({
  connectionId: remoteIdSchema,
  directory: z
    .string()
    .max(2048)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
    .regex(/^\/[^\\\u0000-\u001f\u007f]*$/)
    .refine(path => !path.split('/').some(segment => segment === '.' || segment === '..')),
});
export type ServerTarget = z.infer<typeof serverTargetSchema>;
