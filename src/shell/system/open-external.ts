import { spawn } from 'node:child_process';
import type { OsFamily } from '../shell.ts';
import { type ProgramCall, windowsScript } from './run-program.ts';

/** Some systems keep the opener running for as long as the browser that it started. */
const STARTED_AFTER_MS = 5000;

/** Opens an address in the program that the system has for it. Fails when that program fails. */
export async function openExternal(os: OsFamily, url: string): Promise<void> {
  const { program, args, env } = openerCall(os, new URL(url).href);
  await new Promise<void>((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      env: { ...process.env, ...env },
      detached: os !== 'win32',
    });
    child.unref();
    const started = setTimeout(resolve, STARTED_AFTER_MS);
    child.on('error', reject);
    child.on('exit', code => {
      clearTimeout(started);
      if (code === 0) resolve();
      else reject(new Error(`the system could not open ${url} (${program}: ${code})`));
    });
  });
}

/** A whole address begins with its scheme, so no program takes it for an option. */
export function openerCall(os: OsFamily, url: string): ProgramCall {
  switch (os) {
    case 'linux':
      return { program: 'xdg-open', args: [url] };
    case 'darwin':
      return { program: 'open', args: [url] };
    case 'win32': {
      const script = `
        $ErrorActionPreference = 'Stop'
        $address = New-Object System.Diagnostics.ProcessStartInfo $env:ADDRESS
        $address.UseShellExecute = $true
        [void][System.Diagnostics.Process]::Start($address)`;
      return windowsScript(script, { ADDRESS: url });
    }
  }
}
