import { expect, test } from 'vitest';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import { connectorForTool } from './connector-tools.ts';

test.each([
  ['connector_mail_send', 'mail', 'send'],
  ['connector_mail_archive_move', undefined, undefined],
  ['connector_mail_archive_', undefined, undefined],
  ['connector_gone_send', undefined, undefined],
  ['mail_send', undefined, undefined],
])('%s belongs to %s', (tool, owner, operation) => {
  const connectors = ['mail', 'mail_archive'].map(connector);
  const connectorIds = { mail: 'mail', mail_archive: 'mail_archive', gone: 'gone' };
  const context = { env: { connectorIds }, options: { connectors: () => connectors } };
  const found = connectorForTool(context, tool);
  expect([found?.connector.id, found?.operation]).toEqual([owner, operation]);
  expect(connectorForTool({ ...context, env: null }, tool)).toBeUndefined();
});

function connector(id: string): ConnectorEntry {
  return { id, name: id, url: '', auth: 'none', enabled: true, status: 'connected' };
}
