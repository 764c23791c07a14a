/**
 * Asks one server as `fetch` would, and nobody else: with the server's own password and certificates,
 * and within the limits of what a server may answer. Fails with a code; a status is no failure.
 */
export interface RemoteTransport {
  (input: string | URL | Request, init?: RequestInit): Promise<Response>;
  /** Ends what is under way. */
  close(): void;
}
