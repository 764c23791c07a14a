/**
 * Failures that their caller must tell apart carry a code beside the message. Only plain text
 * crosses the window bridge: the main process encodes the two there and the page decodes them.
 */
import { messageOf } from '../../shared/unknown-values.ts';

const IPC_ERROR_PREFIX = 'tarn-port-error/1:';

/** What a desktop shell may put in front of the message of a failed request. */
const IPC_ERROR_WRAPPER = /^Error invoking remote method '[^']*': (?:Error: )?/;

const CODE_MAX = 64;
const CODE = /^[a-z][a-z0-9]*(?:-[a-z0-9]+)*$/;

export class VerdalError extends Error {
  override readonly name: string = 'VerdalError';
  readonly code: string;

  constructor(code: string, message = code, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

export function isPortErrorCode(value: unknown): value is string {
  return typeof value === 'string' && value.length <= CODE_MAX && CODE.test(value);
}

/** Messages that name a case which callers know by its code. */
const KNOWN_MESSAGES: readonly (readonly [pattern: RegExp, code: string])[] = [
  [/(?:^|: )unknown port method$/, 'unknown-port-method'],
  [/^(?:invalid call: )?unknown(?:[- ]remote)?[- ]chat\b/i, 'unknown-chat'],
  [/^invalid call: unregistered attachment$/, 'unregistered-attachment'],
  [/(?:^|: )settings-conflict$/, 'settings-conflict'],
  [/(?:^|: )approval-code-required$/, 'approval-code-required'],
  [/(?:^|: )approval-code-invalid$/, 'approval-code-invalid'],
];

/** The code of a failure that has only its message. */
export function legacyPortErrorCode(message: string): string | undefined {
  if (isPortErrorCode(message)) return message;
  return KNOWN_MESSAGES.find(([pattern]) => pattern.test(message))?.[1];
}

export function encodeIpcPortError(error: VerdalError): string {
  return IPC_ERROR_PREFIX + JSON.stringify([error.code, error.message]);
}

export function decodeIpcPortError(text: string): VerdalError | undefined {
  if (!text.startsWith(IPC_ERROR_PREFIX)) return undefined;
  const parts = parsedList(text.slice(IPC_ERROR_PREFIX.length));
  if (parts?.length !== 2) return undefined;
  const [code, message] = parts;
  if (!isPortErrorCode(code) || typeof message !== 'string') return undefined;
  return new VerdalError(code, message);
}

/** What a person may read of any failure. */
export function portErrorMessage(error: unknown): string {
  const text = unwrapped(messageOf(error));
  return decodeIpcPortError(text)?.message ?? text;
}

export function portErrorCode(error: unknown): string | undefined {
  if (error instanceof VerdalError) return error.code;
  if (!(error instanceof Error)) return undefined;
  const text = unwrapped(messageOf(error));
  return decodeIpcPortError(text)?.code ?? legacyPortErrorCode(text);
}

/** Whether the operation may have happened all the same: what it shows must not be taken back. */
export function isOutcomeUnknown(error: unknown): boolean {
  return portErrorCode(error)?.endsWith('-outcome-unknown') ?? false;
}

function unwrapped(message: string): string {
  return message.replace(IPC_ERROR_WRAPPER, '');
}

function parsedList(json: string): readonly unknown[] | undefined {
  try {
    const value: unknown = JSON.parse(json);
    return Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
