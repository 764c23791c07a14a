/** Turns whatever a port method failed with into what its caller may read. */
import type { core } from 'zod';
import { legacyPortErrorCode, VerdalError } from '../../domain/ports/port-errors.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import { FileAccessError } from '../services/files/file-access.ts';
import { log } from '../services/log/log.ts';
import { redactSecrets } from '../services/log/secrets.ts';
import { RuntimeError } from '../services/opencode/runtime/runtime-error.ts';
import { IpcValidationError, isRecord } from './validators/ipc-validate.ts';

const CAUSE_MAX = 200;

export function portCallError(method: string, error: unknown): Error {
  const refusal = refusalOf(error);
  if (refusal !== undefined) {
    const message = redactSecrets(`invalid call: ${refusal}`);
    return failure(message, legacyPortErrorCode(message));
  }
  const message = redactSecrets(messageOf(error));
  log(`${method} failed: ${message}${causeNote(error)}`);
  if (error instanceof RuntimeError && error.output !== '') log(error.output);
  return failure(message, error instanceof VerdalError ? error.code : legacyPortErrorCode(message));
}

function failure(message: string, code: string | undefined): Error {
  return code === undefined ? new Error(message) : new VerdalError(code, message);
}

/** Why the call itself was wrong, if it was. */
function refusalOf(error: unknown): string | undefined {
  if (error instanceof IpcValidationError || error instanceof FileAccessError) return error.message;
  if (!isSchemaError(error)) return undefined;
  const [issue] = error.issues;
  if (!issue) return 'invalid arguments';
  const path = (issue.path ?? []).map(String).join('.');
  return path === '' ? issue.message : `${path}: ${issue.message}`;
}

/** Told by its form, since loading the schema library only for this would delay the start. */
function isSchemaError(error: unknown): error is core.$ZodError {
  return isRecord(error) && /^\$?ZodError$/.test(String(error.name)) && Array.isArray(error.issues);
}

function causeNote(error: unknown): string {
  if (!(error instanceof Error && error.cause instanceof Error)) return '';
  const { cause } = error;
  const reason = 'code' in cause && typeof cause.code === 'string' ? cause.code : cause.message;
  return ` (${redactSecrets(reason).slice(0, CAUSE_MAX)})`;
}
