/** The file that a package with updates of its own carries among its resources. */
export const UPDATE_CONFIG = 'app-update.yml';

export type UpdateConfig = Readonly<Record<string, string | boolean>>;

const LINE = /^([A-Za-z][A-Za-z0-9]*):\s*(.+)$/;
const QUOTED = /^(["'])(.*)\1$/;

/** Null unless it describes a generic feed, the only kind that a channel can take the place of. */
export function parseUpdateConfig(text: string): UpdateConfig | null {
  const config: Record<string, string | boolean> = {};
  for (const line of text.split(/\r?\n/).map(each => each.trim())) {
    if (line === '' || line.startsWith('#')) continue;
    const [, key, value] = LINE.exec(line) ?? [];
    if (key === undefined || value === undefined) return null;
    config[key] = readValue(value);
  }
  return config.provider === 'generic' ? config : null;
}

function readValue(text: string): string | boolean {
  if (text === 'true' || text === 'false') return text === 'true';
  return QUOTED.exec(text)?.[2] ?? text;
}
