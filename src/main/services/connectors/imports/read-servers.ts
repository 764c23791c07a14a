import { readFile, stat } from 'node:fs/promises';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import type { ConfigFile } from './import-home.ts';
import { claudeMcpServers, codexMcpServers, type ImportedServer } from './imported-server.ts';
import { parseToml } from './toml/parse-toml.ts';

const CONFIG_BYTES_MAX = 64 * 1024 * 1024;

interface ReadConfig {
  /** Changes with the file. */
  readonly version: string;
  readonly servers: readonly ImportedServer[];
}

/** These files grow to many megabytes: an unchanged one is not read again. */
const readConfigs = new Map<string, ReadConfig>();

/** Null where there is no file. Fails when it can't be read or understood. */
export async function readServers(
  { file, format }: Omit<ConfigFile, 'source'>,
  revalidate = false,
): Promise<readonly ImportedServer[] | null> {
  const version = await versionOf(file);
  const known = readConfigs.get(file);
  if (known && known.version === version && !revalidate) return known.servers;
  readConfigs.delete(file);
  if (version === null) return null;
  const text = (await readFile(file, 'utf8')).replace(/^\uFEFF/, '');
  const servers =
    format === 'toml' ? codexMcpServers(parseToml(text)) : claudeMcpServers(JSON.parse(text));
  readConfigs.set(file, { version, servers });
  return servers;
}

async function versionOf(file: string): Promise<string | null> {
  try {
    const found = await stat(file);
    if (!found.isFile()) throw new Error('It is no file');
    if (found.size > CONFIG_BYTES_MAX) throw new Error('The file is too large');
    return [found.ino, found.size, found.mtimeMs, found.ctimeMs].join();
  } catch (error) {
    const code = codeOf(error);
    if (code === 'ENOENT' || code === 'ENOTDIR') return null;
    throw error;
  }
}
