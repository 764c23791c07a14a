/**
 * `npm run pin -- URL …` has the application fetch these files when it needs them: each is downloaded
 * once, and its size and digest are kept under the name that its address ends with. Without an address
 * all that are known are read again. For the documents toolkit these are the archives of uv:
 *
 *   npm run pin -- https://…/uv-{x86_64-unknown-linux-gnu,aarch64-apple-darwin}.tar.gz
 *
 * With uv for this computer, the packages of the toolkit are locked too.
 *
 * Files whose address ends like that of another get their name in front. The speech models of calls
 * (`MODEL_FILES` lists them) are such files, and are used once all are pinned:
 *
 *   npm run pin -- speech-models/vad/silero_vad.onnx=https://…/silero_vad.onnx …
 */
import { createHash } from 'node:crypto';
import { createReadStream, readFileSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import {
  MODEL_FILES,
  PINNED_MODELS,
} from '../src/main/services/calls/speech/models/speech-models.ts';
import { defaultDownload } from '../src/main/services/documents/download.ts';
import { runCommand, runStep } from '../src/main/services/documents/kit-commands.ts';
import { TOOLKIT_PYTHON } from '../src/main/services/documents/kit-roads.ts';
import { LOCKED_REQUIREMENTS } from '../src/main/services/documents/toolkit-source.ts';
import { ensureUv, UV_ASSETS, uvArchiveName } from '../src/main/services/documents/uv-program.ts';
import type { PinnedFile } from '../src/shared/build-settings.ts';

const LOCK_TIMEOUT_MS = 10 * 60_000;

const root = join(import.meta.dirname, '..');
const list = process.env.TARN_PINNED_FILES ?? join(root, 'src/shared/pinned-files.json');
const toolkit = process.env.TARN_DOCS_TOOLKIT ?? join(root, 'docs-toolkit');

const pinned: Record<string, PinnedFile> = JSON.parse(readFileSync(list, 'utf8'));
const given = process.argv.slice(2);
const wanted =
  given.length > 0
    ? given.map(nameAndAddress)
    : Object.entries(pinned).map(([name, { url }]) => ({ name, url }));
const work = await mkdtemp(join(tmpdir(), 'tarn-pin-'));
try {
  for (const { name, url } of wanted) {
    const file = join(work, basename(name));
    await defaultDownload(url, file);
    const { size } = await stat(file);
    refuseOtherModel(name, size);
    pinned[name] = { url, size, sha256: await sha256Of(file) };
    console.log(`${name}: ${size} bytes, ${pinned[name].sha256}`);
  }
  const names = Object.keys(pinned).toSorted();
  const sorted = Object.fromEntries(names.map(name => [name, pinned[name]]));
  writeFileSync(list, `${JSON.stringify(sorted, null, 2)}\n`);
  await lockPackages();
} finally {
  await rm(work, { recursive: true, force: true });
}

function nameAndAddress(argument: string): { readonly name: string; readonly url: string } {
  const named = /^([\w./-]+)=(https?:.*)$/.exec(argument);
  if (named?.[1] && named[2]) return { name: named[1], url: named[2] };
  return { name: basename(new URL(argument).pathname), url: argument };
}

/** Many exports of a model have the same name, and not all of them work. */
function refuseOtherModel(name: string, size: number): void {
  if (!name.startsWith(PINNED_MODELS)) return;
  const model = MODEL_FILES.find(({ path }) => name === PINNED_MODELS + path);
  if (!model) throw new Error(`${name}: there is no such speech model`);
  if (model.size === size) return;
  throw new Error(`${name}: this file has ${size} bytes, the one that we know ${model.size}`);
}

async function lockPackages(): Promise<void> {
  const asset = UV_ASSETS[`${process.platform}-${process.arch}`];
  if (!asset || !pinned[uvArchiveName(asset)]) return;
  const { platform, arch } = process;
  const download = defaultDownload;
  const uv = await ensureUv({ platform, arch, root: work, pinned, run: runCommand, download });
  const lock = join(toolkit, LOCKED_REQUIREMENTS);
  const form = ['--universal', '--python-version', TOOLKIT_PYTHON, '--only-binary', ':all:'];
  const compile = ['pip', 'compile', join(toolkit, 'pyproject.toml'), ...form];
  const output = ['--generate-hashes', '--no-header', '-o', lock];
  await runStep(runCommand, [uv, ...compile, ...output], {
    env: { UV_NO_CONFIG: '1' },
    timeoutMs: LOCK_TIMEOUT_MS,
  });
  console.log(`The packages are locked in ${lock}`);
}

async function sha256Of(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(file)) hash.update(chunk);
  return hash.digest('hex');
}
