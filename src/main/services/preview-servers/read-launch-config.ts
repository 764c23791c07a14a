/** Reads the launch file of a task's folder, wherever that folder can be seen. */
import { lstat } from 'node:fs/promises';
import { join, posix, win32 } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import {
  isSafeRelativePath,
  LAUNCH_CONFIG_EXAMPLE,
  LAUNCH_CONFIG_PATH,
  type LaunchConfig,
  type LaunchEntry,
  MAX_LAUNCH_CONFIG_BYTES,
  parseLaunchConfig,
} from '../../../domain/preview-servers/launch-config.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { openInside, readSizedFile } from '../files/guarded-open.ts';
import type { SandboxDriver } from '../sandbox/sandbox-driver.ts';
import { formatLaunchIssue, type Language } from './launch-issue-texts.ts';

export class LaunchConfigError extends VerdalError {
  override readonly name = 'LaunchConfigError';
}

export interface LaunchSource {
  /** The real path of the task's folder; null when only the environment sees it. */
  readonly hostFolder: string | null;
  readonly guestFolder: string;
  readonly exec: SandboxDriver['exec'];
}

const READ_TIMEOUT_MS = 10_000;
const DETAIL_CHARS = 200;

/** Exits with 3 when there is no such file, and with 4 when it leads out of the folder. */
const READ_SCRIPT = `file=$(realpath -e -- "$1") || exit 3
case "$file" in "$2"/*) ;; *) exit 4 ;; esac
head -c "$3" -- "$file"`;
const SCRIPT_FAILURES: Readonly<Record<number, ReadFailure>> = {
  3: 'missing',
  4: 'outside-folder',
};

type ReadFailure = 'missing' | 'outside-folder' | 'unreadable';

export async function readLaunchConfig(
  source: LaunchSource,
  language: Language = 'ru',
): Promise<LaunchConfig> {
  const bytes =
    source.hostFolder === null
      ? await readInGuest(source, language)
      : await readOnHost(source.hostFolder, language);
  if (bytes.length > MAX_LAUNCH_CONFIG_BYTES) throw tooLarge(language);
  const parsed = parseLaunchConfig(jsonOf(bytes, language));
  if (!parsed.ok) throw invalid(formatLaunchIssue(parsed.error, language));
  return parsed.config;
}

async function readOnHost(folder: string, language: Language): Promise<Buffer> {
  const file = join(folder, ...LAUNCH_CONFIG_PATH.split('/'));
  const { opened, refused } = await openInside(file, [folder], MAX_LAUNCH_CONFIG_BYTES).catch(
    () => {
      throw readError('unreadable', language);
    },
  );
  if (refused !== null) {
    if (refused === 'too-large') throw tooLarge(language);
    if (refused === 'outside') throw readError('outside-folder', language);
    const isMissing = refused === 'unopened' && !(await lstat(file).catch(() => null));
    throw readError(isMissing ? 'missing' : 'unreadable', language);
  }
  await using handle = opened.handle;
  const bytes = await readSizedFile(handle, opened.stat.size).catch(() => null);
  if (!bytes) throw readError('unreadable', language);
  return bytes;
}

async function readInGuest(
  { guestFolder, exec }: LaunchSource,
  language: Language,
): Promise<Buffer> {
  const file = posix.join(guestFolder, LAUNCH_CONFIG_PATH);
  const limit = String(MAX_LAUNCH_CONFIG_BYTES + 1);
  const { code, stdout, stderr } = await exec({
    command: ['sh', '-c', READ_SCRIPT, 'tarn-launch', file, guestFolder, limit],
    timeoutMs: READ_TIMEOUT_MS,
  });
  if (code === 0) return Buffer.from(stdout);
  const failure = SCRIPT_FAILURES[code ?? 0];
  if (failure) throw readError(failure, language);
  throw readError('unreadable', language, stderr.trim().slice(0, DETAIL_CHARS) || String(code));
}

function jsonOf(bytes: Buffer, language: Language): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(bytes));
  } catch (error) {
    const problem = { en: 'invalid JSON', ru: 'неверный JSON' }[language];
    throw invalid(`${problem} (${messageOf(error)})`);
  }
}

function tooLarge(language: Language): LaunchConfigError {
  return invalid({ en: 'file exceeds 64 KB', ru: 'файл больше 64 КБ' }[language]);
}

function invalid(problem: string): LaunchConfigError {
  return new LaunchConfigError('preview-config-invalid', `${LAUNCH_CONFIG_PATH}: ${problem}`);
}

function readError(failure: ReadFailure, language: Language, detail = ''): LaunchConfigError {
  const path = LAUNCH_CONFIG_PATH;
  const reason = detail && ` (${detail})`;
  const texts: Readonly<Record<ReadFailure, Readonly<Record<Language, string>>>> = {
    missing: {
      en: `The task folder has no ${path}. Create it using this example: ${LAUNCH_CONFIG_EXAMPLE}`,
      ru: `Нет файла ${path} в папке задачи. Создайте его: ${LAUNCH_CONFIG_EXAMPLE}`,
    },
    'outside-folder': {
      en: `${path} leads outside the task folder`,
      ru: `${path} ведёт за пределы папки задачи`,
    },
    unreadable: {
      en: `${path}: could not read the file${reason}`,
      ru: `${path}: не удалось прочитать файл${reason}`,
    },
  };
  return new LaunchConfigError(`preview-config-${failure}`, texts[failure][language]);
}

export function entryNamed({ servers }: LaunchConfig, name: string): LaunchEntry {
  const entry = servers.find(server => server.name === name);
  if (entry) return entry;
  const others =
    servers.length > 0 ? `; есть: ${servers.map(server => server.name).join(', ')}` : '';
  throw new LaunchConfigError(
    'preview-config-server-missing',
    `В ${LAUNCH_CONFIG_PATH} нет сервера «${name}»${others}`,
  );
}

/** Where the server works, as its environment sees it. */
export function serverGuestCwd(guestFolder: string, { cwd }: Pick<LaunchEntry, 'cwd'>): string {
  if (cwd === null) return guestFolder;
  const paths = /^(?:[A-Za-z]:[\\/]|\\\\)/.test(guestFolder) ? win32 : posix;
  const folder = paths.join(guestFolder, ...cwd.split('/'));
  const way = paths.relative(guestFolder, folder);
  const isInside = !paths.isAbsolute(way) && way.split(paths.sep)[0] !== '..';
  if (isSafeRelativePath(cwd) && isInside) return folder;
  throw new LaunchConfigError(
    'preview-config-outside-folder',
    'cwd выходит за пределы папки задачи',
  );
}
