import type { Theme } from '../shell.ts';
import type { ProtocolSession } from './protocol-connection.ts';

const QUERY = 'prefers-color-scheme';

export function setPageTheme(session: ProtocolSession, theme: Theme): void {
  const value = theme === 'system' ? '' : theme;
  session.tell('Emulation.setEmulatedMedia', { features: [{ name: QUERY, value }] });
}

/** What the page's own queries say. */
export async function isPageDark(session: ProtocolSession): Promise<boolean> {
  return (await session.evaluate(`matchMedia('(${QUERY}: dark)').matches`)) === true;
}

/** What stands behind a page that has not drawn yet. */
export function setBackground(session: ProtocolSession, color: string): void {
  const [r = 0, g = 0, b = 0] =
    color.match(/[0-9a-f]{2}/gi)?.map(part => Number.parseInt(part, 16)) ?? [];
  session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
}
