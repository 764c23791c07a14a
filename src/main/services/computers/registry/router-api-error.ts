/** The router refused, or didn't answer: `status` is 0 then. */
export class RouterApiError extends Error {
  override readonly name = 'RouterApiError';
  readonly code: string;
  readonly status: number;

  constructor(code: string, status: number, options?: ErrorOptions) {
    super(code, options);
    this.code = code;
    this.status = status;
  }
}

const TOO_MANY_REQUESTS = 429;

/** Whether trying again later may help. */
export function transientRouterError(error: unknown): boolean {
  if (!(error instanceof RouterApiError)) return true;
  const { code, status } = error;
  return (
    status === 0 ||
    status === TOO_MANY_REQUESTS ||
    status >= 500 ||
    code === 'remote-control-invalid-response'
  );
}
