import { fail } from '../ipc-validate.ts';

/** Goes into the header of a request: no blanks and no control characters. */
const API_KEY = /^[!-~\u0080-\uffff]{8,4096}$/;

export function connectorApiKey(value: unknown): string {
  return typeof value === 'string' && API_KEY.test(value) ? value : fail('Invalid API key');
}
