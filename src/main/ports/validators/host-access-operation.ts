import { fail, id } from './ipc-validate.ts';
import { requestId } from './port-parsers.ts';

/**
 * What a confirmation that a task may run without isolation is for: the default settings, a chat or
 * a new chat, and the one request of the caller.
 */
export function hostAccessOperation(value: unknown): string {
  if (typeof value !== 'string') return refused();
  const [, kind, rest] = /^(defaults|chat|create)(?::(.*))?$/s.exec(value) ?? [];
  if (!kind) return refused();
  if (rest === undefined) return kind === 'defaults' ? value : refused();
  if (kind !== 'chat') {
    requestId(rest);
    return value;
  }
  const [chatId, ...request] = rest.split(':');
  id(chatId, 'chatId');
  if (request.length > 0) requestId(request.join(':'));
  return value;
}

function refused(): never {
  return fail('invalid host selection operation');
}
