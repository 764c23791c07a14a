/** The frames of the relay: JSON objects, one in each text message, told apart by `t`. */
import { z } from 'zod';
import type { OwnPresence } from '../../../../domain/computers/devices.ts';
import { deviceIdSchema, presenceSchema } from '../registry/registry-records.ts';

export const CHANNEL_ID_PATTERN = /^[A-Za-z0-9_-]{22}$/;
const PAYLOAD_TEXT_MAX = 140_000;
const ERROR_CODE_MAX = 64;

export type OutgoingFrame =
  | { readonly t: 'auth'; readonly ticket: string }
  | { readonly t: 'presence'; readonly state: OwnPresence }
  | { readonly t: 'ping' }
  | { readonly t: 'pong' };

const channel = z.string().regex(CHANNEL_ID_PATTERN);

export const incomingFrame = z.discriminatedUnion('t', [
  z.object({
    t: z.literal('ready'),
    device_id: deviceIdSchema,
    presence: z.record(deviceIdSchema, presenceSchema).default({}),
  }),
  presenceSchema.extend({ t: z.literal('presence'), device_id: deviceIdSchema }),
  z.object({
    t: z.literal('recv'),
    from: deviceIdSchema,
    ch: channel,
    d: z
      .string()
      .max(PAYLOAD_TEXT_MAX)
      .regex(/^[A-Za-z0-9_-]*$/),
  }),
  z.object({ t: z.literal('undeliverable'), to: deviceIdSchema, ch: channel }),
  z.object({ t: z.literal('devices') }),
  z.object({ t: z.literal('ping') }),
  z.object({ t: z.literal('pong') }),
  z.object({ t: z.literal('error'), code: z.string().max(ERROR_CODE_MAX) }),
]);
export type IncomingFrame = z.infer<typeof incomingFrame>;
