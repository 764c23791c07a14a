/** The token that an `Authorization` header carries. */
export function bearerToken(authorization = ''): string | undefined {
  return /^bearer\s+(\S+)$/i.exec(authorization)?.[1];
}
