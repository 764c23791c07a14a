/** Speaks with the service that collects error reports. A report that can't be delivered is lost. */
import { randomUUID } from 'node:crypto';
import { messageOf } from '../../../shared/unknown-values.ts';

const SEND_TIMEOUT_MS = 10_000;
const PROTOCOL = 7;

export interface ReportClient {
  send(event: object): Promise<void>;
}

/** The address carries the public key as its user and the project's number as its path. */
export function reportClient(
  dsn: string,
  client: string,
  onResult: (text: string) => void,
): ReportClient {
  const { origin, username, pathname } = new URL(dsn.trim());
  const envelope = `${origin}/api${pathname}/envelope/`;
  return {
    async send(event) {
      const id = randomUUID().replaceAll('-', '');
      const sent = new Date().toISOString();
      const lines = [
        { event_id: id, sent_at: sent },
        { type: 'event' },
        { event_id: id, ...event },
      ];
      try {
        const response = await fetch(envelope, {
          method: 'POST',
          headers: {
            'content-type': 'application/x-sentry-envelope',
            'x-sentry-auth': `Sentry sentry_version=${PROTOCOL}, sentry_client=${client}, sentry_key=${username}`,
          },
          body: lines.map(line => JSON.stringify(line)).join('\n'),
          redirect: 'error',
          signal: AbortSignal.timeout(SEND_TIMEOUT_MS),
        });
        await response.body?.cancel();
        onResult(`report ${id} answered with ${response.status}`);
      } catch (error) {
        onResult(`report ${id} was not delivered: ${messageOf(error)}`);
      }
    },
  };
}
