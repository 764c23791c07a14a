import { chmod, readFile, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { openExternal, openerCall } from './open-external.ts';

afterEach(() => vi.unstubAllEnvs());

test('the opener gets the address as one piece, and its failure is ours', async () => {
  const folder = temporaryFolder();
  const opener = join(folder, 'xdg-open');
  const script = `#!/bin/sh\nprintf '[%s]' "$@" > '${folder}/opened'\ncase "$1" in mailto:*) exit 3;; esac\n`;
  await writeFile(opener, script);
  await chmod(opener, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);

  const address = "https://example.org/a?b=$(id)&c=`id`;'d'";
  await openExternal('linux', address);
  expect(await readFile(join(folder, 'opened'), 'utf8')).toBe(`[${new URL(address).href}]`);
  await expect(openExternal('linux', 'mailto:ann@example.org')).rejects.toThrow('could not open');
  await expect(openExternal('linux', '--help')).rejects.toThrow();
});

test('on Windows the address is a value that no script holds', () => {
  const address = 'https://example.org/?"; calc';
  const { args, env } = openerCall('win32', address);
  expect(args.join(' ')).not.toContain('example.org');
  expect(env).toEqual({ ADDRESS: address });
});
