import { execFileSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { PinnedFiles } from '../../../shared/build-settings.ts';
import type { ToolkitState } from './document-kit.ts';
import { DocumentToolkit, type ToolkitOptions } from './toolkit.ts';

const SHIPPED = resolve(import.meta.dirname, '../../../../docs-toolkit');
const ARCHIVE = 'uv-x86_64-unknown-linux-gnu.tar.gz';

/** Makes environments as the real one does, of the system's Python and without its packages. */
const SMALL_UV = `#!/bin/sh
echo "$1 $2" >> "$(dirname "$0")/calls"
case "$1" in
  python) mkdir -p "$UV_PYTHON_INSTALL_DIR/cpython-$3" "$UV_CACHE_DIR" ;;
  venv) /usr/bin/python3 -m venv --without-pip "$4"
    cd "$4"/lib/python3*/site-packages
    touch docx.py openpyxl.py pptx.py pypdf.py pdfplumber.py pypdfium2.py ;;
esac
`;

test('a kit comes from the pinned package manager, once for each version of the package', async () => {
  const folder = temporaryFolder();
  const source = join(folder, 'source');
  cpSync(SHIPPED, source, { recursive: true });
  const { pinned, requests } = await servedUv(folder);
  const open = () => toolkit(folder, { source: async () => source, pinned });

  const first = open();
  const [kit, same] = await Promise.all([first.ensure(), first.ensure()]);
  expect(same).toBe(kit);
  expect(first.steps).toEqual(['uv', 'python', 'packages', 'ready']);
  const calls = readFileSync(join(folder, 'documents/uv/0.13.7/calls'), 'utf8');
  expect(calls).toBe('python install\nvenv --python\npip install\n');
  expect(existsSync(first.downloadsDir)).toBe(false);
  const help = execFileSync(join(kit.binDir, 'tarn-docs'), ['--help'], { encoding: 'utf8' });
  expect(help).toContain('tarn-docs');

  const next = open();
  expect(await next.ensure()).toEqual(kit);
  expect(next.steps).toEqual(['ready']);

  writeFileSync(join(source, 'docs_mcp/more.py'), '');
  const changed = await open().ensure();
  expect(changed.id).not.toBe(kit.id);
  expect(readdirSync(join(folder, 'documents/kits'))).toEqual([changed.id]);
  expect(requests()).toBe(1);
});

test('an archive that is not the pinned one is never used, and the next try may succeed', async () => {
  const folder = temporaryFolder();
  const { pinned } = await servedUv(folder);
  const wrong = { [ARCHIVE]: { ...pinned[ARCHIVE], sha256: 'a'.repeat(64) } } as PinnedFiles;
  const damaged = toolkit(folder, { pinned: wrong });
  const failure = `documents: uv checksum mismatch (${pinned[ARCHIVE]?.sha256})`;
  await expect(damaged.ensure()).rejects.toThrow(failure);
  expect(damaged.status()).toEqual({ kind: 'error', message: failure });
  expect(readdirSync(join(folder, 'documents/uv'))).toEqual([]);
  await expect(toolkit(folder, { pinned, arch: 'riscv64' }).ensure()).rejects.toThrow(
    'documents: no pinned uv for linux-riscv64',
  );
  await expect(toolkit(folder, { pinned }).ensure()).resolves.toBeDefined();
});

test('without a pinned one the kit is made of the system, which is told what it lacks', async () => {
  const lacking = toolkit(temporaryFolder(), {
    run: async () => ({ code: 0, stdout: 'docx pypdf\n', stderr: '', timedOut: false }),
  });
  await expect(lacking.ensure()).rejects.toThrow('sudo apt install python3-docx python3-pypdf');

  let soffice: string | null = null;
  const kit = toolkit(temporaryFolder(), { findSoffice: async () => soffice });
  expect((await kit.ensure()).soffice).toBeNull();
  soffice = "/opt/it's/soffice";
  await kit.prepareRoot();
  expect(kit.current()?.soffice).toBe(soffice);
  const shim = join(kit.binDir, 'tarn-python');
  const program = ['-c', 'import os, sys; print(os.environ["TARN_SOFFICE"], sys.argv[1:])', 'a b'];
  const printed = (env: NodeJS.ProcessEnv) =>
    execFileSync(shim, program, { encoding: 'utf8', env: { PATH: process.env.PATH, ...env } });
  expect(printed({})).toBe(`${soffice} ['a b']\n`);
  expect(printed({ TARN_SOFFICE: '/mine' })).toBe("/mine ['a b']\n");
});

test('the preparation runs nothing of the folder where the application was started', async () => {
  const before = process.cwd();
  const folder = temporaryFolder();
  for (const name of ['docx.py', 'venv.py', 'json.py']) {
    writeFileSync(join(folder, name), `open("${folder}/ran", "w")`);
  }
  process.chdir(folder);
  onTestFinished(() => process.chdir(before));
  await toolkit(temporaryFolder(), {}).ensure();
  expect(existsSync(join(folder, 'ran'))).toBe(false);
});

function toolkit(folder: string, options: Partial<ToolkitOptions>) {
  const made = new DocumentToolkit({
    userData: folder,
    source: async () => SHIPPED,
    platform: 'linux',
    arch: 'x64',
    pinned: {},
    ...options,
  });
  const steps: string[] = [];
  made.subscribe((state: ToolkitState) => {
    steps.push(state.kind === 'preparing' ? state.step : state.kind);
  });
  return Object.assign(made, { steps });
}

async function servedUv(folder: string) {
  const inner = join(folder, 'uv-x86_64-unknown-linux-gnu');
  mkdirSync(inner);
  writeFileSync(join(inner, 'uv'), SMALL_UV, { mode: 0o755 });
  const archive = join(folder, ARCHIVE);
  execFileSync('tar', ['-czf', archive, '-C', folder, 'uv-x86_64-unknown-linux-gnu']);
  rmSync(inner, { recursive: true });
  const data = readFileSync(archive);
  let asked = 0;
  const server = createServer((_, response) => {
    asked += 1;
    response.end(data);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}/${ARCHIVE}`;
  const sha256 = hash('sha256', data);
  const pinned: PinnedFiles = { [ARCHIVE]: { url, size: statSync(archive).size, sha256 } };
  return { pinned, requests: () => asked };
}
