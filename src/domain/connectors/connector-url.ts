import { isLoopbackHostname } from '../../shared/loopback.ts';
import { CONNECTOR_URL_MAX } from '../settings/settings-document.ts';

/**
 * The address of a connector, or null where it may not be one: only encrypted, except to this
 * computer itself, and never with a password. A server's own connectors have plain addresses.
 */
export function connectorUrl(text: string, forServer = false): URL | null {
  if (text.length > CONNECTOR_URL_MAX || !/^https?:\/\/\S+$/i.test(text)) return null;
  const url = URL.parse(text);
  if (!url || url.username || url.password || url.href.length > CONNECTOR_URL_MAX) return null;
  const isEncrypted = url.protocol === 'https:';
  if (!forServer) return isEncrypted || isLoopbackHostname(url.hostname) ? url : null;
  return isEncrypted && !/[?#{}]/.test(text) ? url : null;
}
