/** What the router answers about the devices of an account. */
import { z } from 'zod';
import {
  COMPUTER_NAME_MAX,
  DEVICE_PLATFORMS,
  PEER_DEVICE_ID_PATTERN,
  type PeerDevice,
  PRESENCES,
} from '../../../../domain/computers/devices.ts';

const DEVICES_MAX = 64;

export const deviceIdSchema = z.string().regex(PEER_DEVICE_ID_PATTERN);
const time = z.int().min(0);
export const presenceSchema = z.object({ state: z.enum(PRESENCES), at: time });

const deviceSchema = z
  .object({
    device_id: deviceIdSchema,
    name: z.string().min(1).max(COMPUTER_NAME_MAX),
    platform: z.enum(DEVICE_PLATFORMS),
    static_key: z.string().regex(/^[A-Za-z0-9_-]{43}$/),
    hosting: z.boolean(),
    created_at: time,
    presence: presenceSchema.default({ state: 'offline', at: 0 }),
  })
  .transform(
    ({ device_id, static_key, created_at, ...device }): PeerDevice => ({
      ...device,
      id: device_id,
      staticKey: static_key,
      createdAt: created_at,
    }),
  );

export const answeredDeviceSchema = z.object({ device: deviceSchema });

/** `self` is null before the asking device has registered. */
export const listSchema = z.object({
  self: deviceIdSchema.nullable(),
  devices: z.array(deviceSchema).max(DEVICES_MAX),
});
export type DeviceList = Readonly<z.infer<typeof listSchema>>;

export const ticketSchema = z
  .object({
    ticket: z.string().regex(/^[A-Za-z0-9_-]{16,128}$/),
    expires_at: time,
    device_id: deviceIdSchema,
  })
  .transform(({ ticket, expires_at, device_id }) => ({
    ticket,
    expiresAt: expires_at,
    deviceId: device_id,
  }));
export type RelayTicket = Readonly<z.infer<typeof ticketSchema>>;
