/** The token in a Proxy-Authorization header. Ordinary clients send it as the password of an address. */
export function tokenFromHeader(header = ''): string | null {
  const [, scheme = '', credentials = ''] = /^([^ ]+) (.*)$/.exec(header) ?? [];
  switch (scheme.toLowerCase()) {
    case 'bearer':
      return credentials.trim() || null;
    case 'basic': {
      const [, token = ''] =
        /^[^:]*:(.*)$/s.exec(Buffer.from(credentials, 'base64').toString('utf8')) ?? [];
      return token || null;
    }
    default:
      return null;
  }
}
