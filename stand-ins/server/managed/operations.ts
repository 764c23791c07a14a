import { Refusal } from '../answer.ts';
import type { OwnRequest } from '../front.ts';

/** The ids within the path follow the request. */
export type Operation = (request: OwnRequest, ...ids: string[]) => unknown;
export type Operations = readonly (readonly [method: string, path: RegExp, operation: Operation])[];

export function jsonOf({ body }: OwnRequest): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    throw new Refusal(400, 'invalid-json');
  }
}
