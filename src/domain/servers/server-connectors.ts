/** The connectors that a server keeps for its own agents. */
import { z } from 'zod';
import { CONNECTOR_URL_MAX } from '../settings/settings-document.ts';
import { connectorIdSchema, REMOTE_CONNECTOR_NAME_MAX } from './server-connector-input.ts';

const LIST_MAX = 32_768;

const remoteConnectorSchema = z
  .strictObject({
    id: connectorIdSchema,
    name: z.string().min(1).max(REMOTE_CONNECTOR_NAME_MAX),
    url: z.string().max(CONNECTOR_URL_MAX),
    enabled: z.boolean(),
    status: z.enum(['unknown', 'connected', 'auth-required', 'error']),
    toolCount: z.int().nullable(),
    catalogId: connectorIdSchema.exactOptional(),
    /** The server runs it as a command. */
    hosted: z.literal('command').exactOptional(),
  })
  .readonly();
export type RemoteConnector = z.infer<typeof remoteConnectorSchema>;

export const remoteConnectorsSchema = z.array(remoteConnectorSchema).max(LIST_MAX).readonly();

/** By which the window names a connector of a server; a service of the catalogue always has the same. */
export function serverConnectorId(name: string): string {
  return `remote_${name}`;
}
