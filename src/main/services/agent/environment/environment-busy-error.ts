/** The chat needs another environment than the one in which somebody works now. */
export class EnvironmentBusyError extends Error {
  override readonly name = 'EnvironmentBusyError';

  constructor() {
    super('another task is running in a different environment');
  }
}
