/** What travels between the main thread and a worker thread, as structured values. */
import { z } from 'zod';

export interface RequestFrame {
  readonly id: number;
  readonly op: string;
  readonly args: readonly unknown[];
}

const id = z.int().positive();

export const answeredId = z.object({ id });

export const responseFrame = z.discriminatedUnion('ok', [
  z.object({ id, ok: z.literal(true), result: z.unknown() }),
  z.object({
    id,
    ok: z.literal(false),
    error: z.object({ name: z.string(), message: z.string(), code: z.unknown().optional() }),
  }),
]);

export type ResponseFrame = z.infer<typeof responseFrame>;
