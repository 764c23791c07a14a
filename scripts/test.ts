/**
 * `npm test`: every check of the project. The last line counts what passed and what failed, tests
 * and other checks alike.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { JsonTestResults } from 'vitest/node';
import { killMarked, ProcessMark, stillRunning } from '../test/support/processes.ts';

interface Count {
  readonly passed: number;
  readonly failed: number;
}

interface CommandEnd {
  readonly succeeded: boolean;
  readonly output: string;
}

/** From the runner's report to its end. */
const RUNNER_LIMIT = 15_000;
const PASSED: Count = { passed: 1, failed: 0 };
const FAILED: Count = { passed: 0, failed: 1 };

const root = join(import.meta.dirname, '..');
const colors = process.stdout.isTTY ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' };
/** All that the checks start inherits this, so that what they leave behind can be found. */
const mark = new ProcessMark('run');

const counts = await Promise.all([
  check('pages build', 'node', ['scripts/build.ts']),
  check('types', 'tsc', ['--noEmit']),
  check('style, layers and import cycles', 'biome', ['check', '--error-on-warnings']),
]);
counts.push(await runTests(), await checkNothingIsLeft());

const sum = (key: keyof Count) => counts.reduce((total, count) => total + count[key], 0);
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`);
process.exitCode = sum('failed') === 0 ? 0 : 1;

/** Shows what the command said only when it failed. */
async function check(name: string, command: string, words: readonly string[]): Promise<Count> {
  const { succeeded, output } = await run(command, words, 'pipe');
  return report(name, succeeded, output);
}

function report(name: string, succeeded: boolean, output: string): Count {
  console.log(succeeded ? `✓ ${name}` : `✗ ${name}\n${output.trimEnd()}\n`);
  return succeeded ? PASSED : FAILED;
}

/** The report tells of tests; that the runner itself failed only its exit code tells. */
async function runTests(): Promise<Count> {
  const folder = mkdtempSync(join(tmpdir(), 'tarn-verdal-tests-'));
  const file = join(folder, 'report.json');
  try {
    const words = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
    const { succeeded } = await Promise.race([run('vitest', words, 'inherit'), overdue(file)]);
    const { passed, failed } = countTests(file);
    if (passed + failed === 0) return report('tests', false, 'No test ran.');
    return succeeded || failed > 0 ? { passed, failed } : { passed, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** What a test left running can hold on to the runner, which would then never end. */
async function overdue(reportFile: string): Promise<CommandEnd> {
  const wait = (time: number) => pause(time, undefined, { ref: false });
  while (!existsSync(reportFile)) await wait(500);
  await wait(RUNNER_LIMIT);
  return { succeeded: false, output: '' };
}

function countTests(file: string): Count {
  let tests: JsonTestResults;
  try {
    tests = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return { passed: 0, failed: 0 };
  }
  // A file that fails outside its tests, for example while it is loaded, counts as one.
  const brokenFiles = tests.testResults.filter(
    result =>
      result.status === 'failed' &&
      !result.assertionResults.some(assertion => assertion.status === 'failed'),
  );
  return {
    passed: tests.numPassedTests,
    failed: tests.numFailedTests + brokenFiles.length,
  };
}

async function checkNothingIsLeft(): Promise<Count> {
  const left = await stillRunning(mark, 3000);
  killMarked(mark);
  const commands = left.map(({ command }) => command.slice(0, 200));
  return report('nothing is left running', left.length === 0, commands.join('\n'));
}

function run(
  command: string,
  words: readonly string[],
  stdout: 'pipe' | 'inherit',
): Promise<CommandEnd> {
  return new Promise(resolve => {
    const child = spawn(...mark.on(command, words), {
      cwd: root,
      env: { ...process.env, ...colors },
      stdio: ['ignore', stdout, stdout],
      // npm installs its commands for Windows as scripts, which only a shell starts.
      shell: process.platform === 'win32',
    });
    let output = '';
    const collect = (chunk: Buffer) => {
      output += chunk;
    };
    child.stdout?.on('data', collect);
    child.stderr?.on('data', collect);
    child.on('error', error => resolve({ succeeded: false, output: error.message }));
    child.on('close', code => resolve({ succeeded: code === 0, output }));
  });
}
