/** Starts the user's git program, without what the application's own environment would tell it. */
import { type ChildProcessByStdio, execFile, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { findGit } from './find-git.ts';

export interface GitRunOptions {
  readonly cwd: string;
  readonly env?: Readonly<Record<string, string>> | undefined;
  readonly input?: string | undefined;
  readonly timeoutMs?: number | undefined;
}

export interface GitRunResult {
  /** Null when git was ended: it ran out of time or said too much. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
}

/** A list of a million changed files still fits. */
const OUTPUT_MAX = 256 * 1024 * 1024;

/** How the user reaches their servers and where their own settings lie; all else tells of a repository. */
const USERS_OWN =
  /^GIT_(?:EXEC_PATH|CONFIG_(?:GLOBAL|SYSTEM|NOSYSTEM)|ASKPASS|SSH|(?:SSH|SSL|PROXY|HTTP)_\w+)$/i;

/** Its messages are told apart by their English words. */
const ALWAYS = { LC_ALL: 'C', LANGUAGE: 'C', GIT_TERMINAL_PROMPT: '0' };

/** Fails only when there is no git. */
export async function runGit(
  args: readonly string[],
  { cwd, env = {}, input = '', timeoutMs = 0 }: GitRunOptions,
): Promise<GitRunResult> {
  const program = await installedGit();
  return new Promise(resolve => {
    const options = {
      cwd,
      env: gitEnvironment(env),
      timeout: timeoutMs,
      maxBuffer: OUTPUT_MAX,
      windowsHide: true,
    };
    const child = execFile(program, args, options, (error, stdout, stderr) => {
      const code = error ? error.code : 0;
      const ended = typeof code === 'number';
      resolve({ code: ended ? code : null, stdout, stderr: stderr || (error?.message ?? '') });
    });
    // Git may have ended before it read everything; its own answer tells why.
    child.stdin?.on('error', () => {});
    child.stdin?.end(input);
  });
}

export type GitProcess = ChildProcessByStdio<Writable, Readable, null>;

/** For a conversation with git; the caller ends it. */
export async function startGit(
  args: readonly string[],
  { cwd, env = {} }: Omit<GitRunOptions, 'input' | 'timeoutMs'>,
): Promise<GitProcess> {
  const git = spawn(await installedGit(), args, {
    cwd,
    env: gitEnvironment(env),
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  // Its output then ends at once, and whoever reads it notices.
  git.on('error', () => {});
  git.stdin.on('error', () => {});
  return git;
}

function gitEnvironment(
  added: Readonly<Record<string, string>>,
  inherited: NodeJS.ProcessEnv = process.env,
): NodeJS.ProcessEnv {
  const kept = Object.entries(inherited).filter(
    ([name]) => !/^GIT_/i.test(name) || USERS_OWN.test(name),
  );
  return { ...Object.fromEntries(kept), ...added, ...ALWAYS };
}

async function installedGit(): Promise<string> {
  const program = await findGit();
  if (program === null) throw new VerdalError('git-not-found');
  return program;
}
