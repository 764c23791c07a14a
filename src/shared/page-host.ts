/**
 * What the desktop shell gives the bridge script: it runs in every application window before the
 * page does, in a world of its own, and finds this object under the global name `pageHost`.
 */
export interface PageHost {
  /** The operating system as Node.js names it: "linux", "darwin", "win32" or another. */
  readonly platform: string;
  /** The words that the window was opened with for its bridge. */
  readonly bridgeArguments: readonly string[];
  send(channel: string, payload?: unknown): void;
  /** Rejects with an `Error` that holds only the message of the failure. */
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  /**
   * As `invoke`, for an answer that only the page reads, which is faster: the bridge cannot look
   * into it, and can only return it, by itself, from a function that it has exposed.
   */
  relay(channel: string, payload?: unknown): Promise<unknown>;
  /** Listens to what the main process sends; gives the function that ends it. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
  /** Where a file that the user dropped or picked lies on disk; "" when only the page has it. */
  pathOf(file: File): Promise<string>;
  /**
   * Gives the page its own copy of `api` under a global name. Plain values are copied; functions
   * can be called from the page, may take and return functions, and fail as they fail here.
   */
  expose(name: string, api: object): void;
}
