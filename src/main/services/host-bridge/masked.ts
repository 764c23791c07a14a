const SHOWN = 6;

/** Enough of a token or an id to follow it through the log, and too little to use it. */
export function masked(secret: string | undefined): string {
  return secret ? `${secret.slice(0, SHOWN)}…` : '(none)';
}
