/** Reads the code and the detail out of whatever a call failed with. */
import { portErrorCode, portErrorMessage } from '../../domain/ports/port-errors.ts';

export interface CodedError {
  readonly code: string;
  /** What follows the code in the message; empty when the message speaks of something else. */
  readonly detail: string;
  /** The failure itself carried the code: it wasn't only read from the message. */
  readonly typed: boolean;
}

export function failureMessage(error: unknown): string {
  return portErrorMessage(error).replace(/^invalid call:\s*/, '');
}

export function parseCodedError(error: unknown, text = failureMessage(error)): CodedError {
  const [head = '', ...rest] = text.split(': ');
  const typedCode = portErrorCode(error);
  const code = typedCode ?? head;
  return { code, detail: code === head ? rest.join(': ') : '', typed: typedCode !== undefined };
}
