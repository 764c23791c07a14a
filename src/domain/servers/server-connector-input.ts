/** A connector of a server, as the user sets it up there. */
import { z } from 'zod';
import { connectorUrl } from '../connectors/connector-url.ts';

const CONNECTOR_HEADERS_MAX = 8;
export const REMOTE_CONNECTOR_NAME_MAX = 100;

/** Of a connector, wherever it runs. */
export const connectorIdSchema = z.string().regex(/^[a-z0-9][\w-]{0,63}$/i);
/** The engine would put something else in the place of what stands in braces. */
const plainText = (longest: number) =>
  z
    .string()
    .max(longest)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
    .regex(/^[^\r\n\u0000{}]*$/);
const values = (name: RegExp, most: number) =>
  z
    .record(z.string().regex(name), plainText(8192))
    .refine(record => Object.keys(record).length <= most);

export const remoteConnectorInputSchema = z
  .strictObject({
    id: connectorIdSchema,
    name: z.string().trim().min(1).max(REMOTE_CONNECTOR_NAME_MAX),
    enabled: z.boolean(),
    url: z.string().refine(text => text === '' || connectorUrl(text, true) !== null),
    command: z
      .array(
        z
          .string()
          .min(1)
          .max(1024)
          // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
          .regex(/^[^\u0000{}]*$/),
      )
      .min(1)
      .max(64)
      .exactOptional(),
    environment: values(/^[A-Z_][A-Z0-9_]{0,63}$/, 32).exactOptional(),
    headers: values(/^[a-z][a-z0-9-]{0,63}$/i, CONNECTOR_HEADERS_MAX).exactOptional(),
    bearerToken: plainText(4096).min(1).exactOptional(),
    catalogId: connectorIdSchema.exactOptional(),
    shareCredentials: z.boolean().exactOptional(),
    apiKey: z
      .string()
      .min(8)
      .max(4096)
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
      .regex(/^[^\s\u0000-\u001f\u007f{}]*$/)
      .exactOptional(),
  })
  .refine(
    ({ command, url, catalogId, headers, apiKey }) =>
      command ? url === '' && !catalogId && !headers && !apiKey : url !== '',
    'a connector has either an https address or a command',
  )
  .refine(
    ({ bearerToken, command, catalogId, headers = {} }) =>
      bearerToken === undefined || !(command || catalogId || hasAuthorization(headers)),
    {
      path: ['bearerToken'],
      message:
        'a separate token is only accepted for a manual HTTPS connector without an authorization header',
    },
  )
  .refine(
    ({ bearerToken, headers = {} }) =>
      bearerToken === undefined || Object.keys(headers).length < CONNECTOR_HEADERS_MAX,
    { path: ['headers'], message: 'the header limit includes manual bearer authorization' },
  )
  .readonly();
export type RemoteConnectorInput = z.infer<typeof remoteConnectorInputSchema>;

function hasAuthorization(headers: Readonly<Record<string, string>>): boolean {
  return Object.keys(headers).some(name => name.toLowerCase() === 'authorization');
}
