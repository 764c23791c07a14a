import { VerdalError } from '../ports/port-errors.ts';

/** A failure that another computer may learn of: its code is all that crosses a channel. */
export class RemoteError extends VerdalError {
  override readonly name = 'RemoteError';

  constructor(code: string, options?: ErrorOptions) {
    super(code, code, options);
  }
}
