/** What the application itself says to an agent starts with one of these, and no feed shows it. */
export const SETTINGS_NOTE = '[Tarn: task settings]';
export const RESTART_NOTE = '[Tarn: environment restart]';
export const APP_NOTE = '[Tarn: app event, not from the user]';

export function isAgentNote(text: string): boolean {
  return [SETTINGS_NOTE, RESTART_NOTE, APP_NOTE].some(prefix => text.startsWith(prefix));
}
