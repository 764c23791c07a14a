/** A region of the managed cloud: it works as a supervisor does, for short grants and agreed prices. */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { transferIdSchema } from '../../../src/domain/servers/transfer-manifest.ts';
import { parsed, Refusal } from '../answer.ts';
import { sha256 } from '../manifest.ts';
import type { ServerSecrets } from '../server-kind.ts';
import { isGrantInForce } from './grants.ts';
import type { ManagedRules } from './managed-server.ts';
import { jsonOf } from './operations.ts';
import { allocationSchema } from './supervisor.ts';

export const CLOUD_REGION = 'north';
const QUOTE_MS = 10 * 60_000;
/** In millionths of a rouble. */
const COMPUTE_PRICE = 8_000_000;
const STORAGE_PRICE = 2_000_000;

const order = {
  profileId: z.literal('standard'),
  taskScopeId: transferIdSchema,
  preparedImageId: transferIdSchema.exactOptional(),
};
const budgetSchema = z.strictObject({
  currency: z.literal('RUB'),
  taskMicros: z.int().positive(),
  dailyMicros: z.int().positive().exactOptional(),
});
const quoteSchema = z.strictObject({ ...order, budget: budgetSchema });
const cloudAllocationSchema = allocationSchema.extend({
  ...order,
  quoteId: z.string(),
  cloudBudget: budgetSchema,
});

export function cloudRules(secrets: ServerSecrets): ManagedRules {
  const quotes = new Map<string, { readonly taskScopeId: string; readonly expiresAt: number }>();
  return {
    isolation: 'firecracker',
    keepsBackups: true,
    admits: ({ headers }) =>
      isGrantInForce(secrets.password, headers.authorization?.replace(/^Bearer /, '') ?? ''),
    allocation: body => parsed(cloudAllocationSchema, body),
    agree({ quoteId = '', taskScopeId }) {
      const quote = quotes.get(quoteId);
      const isInForce = quote !== undefined && quote.expiresAt > Date.now();
      if (!isInForce || quote.taskScopeId !== taskScopeId)
        throw new Refusal(409, 'quote-not-in-force');
    },
    operations: [
      [
        'GET',
        /^\/v1\/cloud\/images$/,
        () => [
          {
            id: 'image_tools',
            region: CLOUD_REGION,
            artifactDigest: sha256('image_tools'),
            createdAt: Date.UTC(2026, 0, 1),
          },
        ],
      ],
      [
        'POST',
        /^\/v1\/cloud\/quote$/,
        request => {
          const { taskScopeId, profileId } = parsed(quoteSchema, jsonOf(request));
          const [quoteId, expiresAt] = [randomUUID(), Date.now() + QUOTE_MS];
          quotes.set(quoteId, { taskScopeId, expiresAt });
          return {
            quoteId,
            expiresAt,
            profile: profileId,
            computeMicros: COMPUTE_PRICE,
            storageMicros: STORAGE_PRICE,
            totalMicros: COMPUTE_PRICE + STORAGE_PRICE,
          };
        },
      ],
    ],
  };
}
