/** How much and how long each kind of request to a server may take, told by its path. */
import { TRANSFER_BLOCK_BYTES_MAX } from '../../../../domain/servers/transfer-manifest.ts';
import { CONTROL_PATH, SKILLS_PATH } from '../control/control-operations.ts';

const KIB = 1024;
const MIB = 1024 * KIB;
const GIB = 1024 * MIB;
const SECOND_MS = 1000;
const CONTROL_MS = 15 * 60 * SECOND_MS;

/** How long an event stream may say nothing. */
export const SSE_IDLE_MS = 120 * SECOND_MS;
export const RESPONSE_HEAD_BYTES_MAX = 24 * KIB;
const DEFAULT_REQUEST_BYTES_MAX = 32 * MIB;
const DEFAULT_RESPONSE_BYTES_MAX = 16 * MIB;

export interface ResponseLimit {
  readonly maxBytes: number;
  readonly tooLarge: string;
}

export interface Pool {
  readonly maxSockets: number;
  /** Until the answer begins. */
  readonly responseMs: number;
  readonly idleMs: number;
}

/** Streams that stay open never take the sockets of those who want a quick answer. */
export const POOLS = {
  stream: { maxSockets: 40, responseMs: 60 * SECOND_MS, idleMs: 70 * SECOND_MS },
  control: { maxSockets: 16, responseMs: CONTROL_MS, idleMs: CONTROL_MS },
  request: { maxSockets: 32, responseMs: 60 * SECOND_MS, idleMs: 70 * SECOND_MS },
} as const satisfies Record<string, Pool>;
export type PoolName = keyof typeof POOLS;

const BLOCK_UPLOAD = /\/v1\/transfers\/[A-Za-z0-9_-]{1,64}\/blocks\/[0-9a-f]{64}$/;

const RESPONSE_LIMITS: readonly (readonly [path: RegExp, maxBytes: number, tooLarge?: string])[] = [
  [/^\/v1\/cloud\/download\//, 10 * GIB],
  [/\/session\/[A-Za-z0-9_-]{1,128}\/message$/, 128 * MIB, 'remote-history-too-large'],
  [/\/file\/content$/, 140 * MIB],
  [/\/api\/fs\/read\//, 140 * MIB],
  [
    /\/v1\/environments\/[A-Za-z0-9_-]{1,64}\/result\/blocks\/[0-9a-f]{64}$/,
    TRANSFER_BLOCK_BYTES_MAX,
  ],
  [/\/v1\/environments\/[A-Za-z0-9_-]{1,64}\/result$/, 32 * MIB],
];

export function poolOf(path: string): PoolName {
  if (path.endsWith('/event')) return 'stream';
  return path.endsWith(CONTROL_PATH) || path.endsWith(SKILLS_PATH) ? 'control' : 'request';
}

export function requestBytesMax(path: string): number {
  return BLOCK_UPLOAD.test(path) ? TRANSFER_BLOCK_BYTES_MAX : DEFAULT_REQUEST_BYTES_MAX;
}

export function responseLimit(path: string): ResponseLimit {
  const [, maxBytes = DEFAULT_RESPONSE_BYTES_MAX, tooLarge = 'remote-response-too-large'] =
    RESPONSE_LIMITS.find(([pattern]) => pattern.test(path)) ?? [];
  return { maxBytes, tooLarge };
}
