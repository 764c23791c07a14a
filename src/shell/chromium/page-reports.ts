/** What goes wrong in a page, as events of its window. */
import type { Emitter } from '../../shared/emitter.ts';
import type { WindowEvent } from '../shell.ts';
import type { PageFrames } from './page-frames.ts';
import type { RemoteObject } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';

export function reportPageErrors(
  session: ProtocolSession,
  frames: PageFrames,
  events: Emitter<WindowEvent>,
): void {
  session.on('Runtime.consoleAPICalled', ({ type, args }) => {
    if (type === 'error') events.emit({ type: 'console-error', text: args.map(textOf).join(' ') });
  });
  session.on('Log.entryAdded', ({ entry }) => {
    if (entry.level !== 'error') return;
    events.emit({ type: 'console-error', text: [entry.text, entry.url].filter(Boolean).join(' ') });
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const { text, exception, executionContextId } = exceptionDetails;
    const message = exception ? `${text} ${textOf(exception)}` : text;
    const inBridge = executionContextId !== undefined && frames.ofBridge(executionContextId);
    if (inBridge) events.emit({ type: 'bridge-failed', message });
    else events.emit({ type: 'console-error', text: message });
  });
}

function textOf({ value, description }: RemoteObject): string {
  return typeof value === 'string' ? value : (description ?? JSON.stringify(value) ?? 'undefined');
}
