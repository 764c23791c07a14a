/** Why an engine didn't start. The message is a code, alone or followed by ": " and a detail. */
export class RuntimeError extends Error {
  override readonly name: string = 'RuntimeError';
  /** The engine's last lines, masked; empty when the failure has none. */
  readonly output: string;

  constructor(message: string, output = '', options?: ErrorOptions) {
    super(message, options);
    this.output = output;
  }
}

/** The engine listens, but didn't get healthy in time: another try may well succeed. */
export class RuntimeUnreachableError extends RuntimeError {
  override readonly name = 'RuntimeUnreachableError';

  constructor(output: string) {
    super('agent-server-unreachable', output);
  }
}
