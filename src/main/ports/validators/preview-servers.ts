import { MAX_LOG_LINES } from '../../../domain/preview-servers/preview-server.ts';
import { SERVER_NAME } from '../../../shared/ui-tools.ts';
import { fail, integer } from './ipc-validate.ts';

export function serverName(value: unknown): string {
  return typeof value === 'string' && SERVER_NAME.test(value)
    ? value
    : fail('name is not a server name');
}

export function logLines(value: unknown): number {
  return integer(value, 1, MAX_LOG_LINES, 'lines is not a line count');
}
