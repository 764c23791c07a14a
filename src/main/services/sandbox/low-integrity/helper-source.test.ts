/** Of what the program asks of Windows, nothing can run here: what comes before it does. */
import { execFile } from 'node:child_process';
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { execCollect } from '../child-process.ts';
import { WINDOWS_HELPER_SOURCE } from './helper-program.ts';

/** Takes its lines apart as Windows programs do, and gives back what it was given. */
const READER = `
using System;
using System.Collections.Generic;
using System.Text;
class Reader {
  static void Main(string[] args) {
    foreach (string part in Split(TarnSandboxRun.CommandLine(args))) Console.WriteLine(part.Replace("\\n", "{n}"));
  }
  static IEnumerable<string> Split(string line) {
    StringBuilder part = new StringBuilder();
    bool quoted = false, any = false;
    for (int at = 0; at < line.Length; at++) {
      int slashes = 0;
      while (at < line.Length && line[at] == '\\\\') { slashes++; at++; }
      bool quote = at < line.Length && line[at] == '"';
      part.Append('\\\\', quote ? slashes / 2 : slashes);
      any |= slashes > 0;
      if (at == line.Length) break;
      if (quote && slashes % 2 == 0) { quoted = !quoted; any = true; }
      else if (!quoted && (line[at] == ' ' || line[at] == '\\t')) {
        if (any) yield return part.ToString();
        part.Clear();
        any = false;
      } else { part.Append(line[at]); any = true; }
    }
    if (any) yield return part.ToString();
  }
}`;

test('the compiler of Windows can build the program, which says in one line what it misses', async () => {
  const folder = await built();
  for (const [args, complaint] of [
    [[], 'usage: run|label|unlabel|seal'],
    [['Run'], 'unknown command: Run'],
    [['run'], 'missing --cwd'],
    [['run', '--cwd', '--', 'cmd'], 'missing --cwd'],
    [['run', '--cwd', '/tmp'], 'missing command after --'],
    [['run', '--cwd', '/tmp', '--'], 'missing command after --'],
    [['seal', '--quietly', 'yes'], 'missing path'],
  ] as const) {
    const result = await execCollect(['mono', 'helper.exe', ...args], { cwd: folder });
    expect(result).toMatchObject({
      code: 2,
      stdout: '',
      stderr: `tarn-sandbox-run: ${complaint}\n`,
    });
  }
});

test('a command reaches its program word for word', async () => {
  const folder = await built();
  await writeFile(join(folder, 'reader.cs'), READER);
  await promisify(execFile)('mcs', ['-r:helper.exe', 'reader.cs'], { cwd: folder });
  const command = [
    'C:\\Windows\\cmd.exe',
    '',
    'a b',
    'C:\\my folder\\',
    'C:\\folder\\',
    'say "hi"',
    'a\\"b',
    'a b\\\\"',
    '\\\\server\\x y\\\\',
    '"',
    'Привет, мир',
    'one\ttwo',
  ];
  const { stdout } = await execCollect(['mono', 'reader.exe', ...command], { cwd: folder });
  expect(stdout.split('\n').slice(0, -1)).toEqual(command);
});

async function built(): Promise<string> {
  const folder = temporaryFolder();
  await copyFile(WINDOWS_HELPER_SOURCE, join(folder, 'helper.cs'));
  const options = ['-langversion:5', '-warnaserror', '-out:helper.exe', 'helper.cs'];
  await promisify(execFile)('mcs', options, { cwd: folder });
  return folder;
}
