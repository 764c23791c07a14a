import type { ConnectorClientMetadata } from '../connector-options.ts';

export const CONNECTOR_CALLBACK_PORT = 19877;
export const CALLBACK_PATH = '/connectors/callback';

/** It is published nowhere yet: services register this application by what stands here. */
export const CONNECTOR_OAUTH_CLIENT: ConnectorClientMetadata = {
  client_name: 'Tarn Verdal',
  grant_types: ['authorization_code', 'refresh_token'],
  response_types: ['code'],
  token_endpoint_auth_method: 'none',
  // Some services take the address of this computer only from a program that says it runs here.
  application_type: 'native',
};
