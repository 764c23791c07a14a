/** The answer of one port method that another computer ran for this one. */
import { z } from 'zod';
import { isPortErrorCode } from '../ports/port-errors.ts';

const ERROR_TEXT_MAX = 2000;
/** Leaves room in the longest message of a channel for what stands around the result. */
export const PORT_RESULT_BUDGET = 15 * 1024 * 1024;

export const portResultSchema = z.strictObject({
  ok: z.boolean(),
  value: z.unknown().optional(),
  /** What the other application says, as its own window would show it. */
  error: z.string().max(ERROR_TEXT_MAX).exactOptional(),
  code: z.string().refine(isPortErrorCode).exactOptional(),
});
export type PortResult = z.infer<typeof portResultSchema>;

/** Earlier controllers know no codes: only those who ask for `structured` errors get one. */
export function portFailure(error: string, structured: boolean, code = error): PortResult {
  return { ok: false, error, ...(structured && isPortErrorCode(code) && { code }) };
}

/** The method has run already: a value that can't travel only changes what its caller learns. */
export function carryPortResult(value: unknown, structured: boolean): PortResult {
  const result = { ok: true, value: value ?? null };
  let text: string;
  try {
    text = JSON.stringify(result);
  } catch {
    return portFailure('remote-result-unserializable', structured);
  }
  return new TextEncoder().encode(text).length > PORT_RESULT_BUDGET
    ? portFailure('remote-result-too-large', structured)
    : result;
}
