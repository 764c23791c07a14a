/** A tone names a role, not a colour. */
export type Tone = 'neutral' | 'info' | 'accent' | 'ok' | 'warn' | 'err';
