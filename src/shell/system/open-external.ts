import type { OsFamily } from '../shell.ts';
import { type ProgramCall, runOnItsOwn, windowsScript } from './run-program.ts';

/** Opens an address in the program that the system has for it. Fails when that program fails. */
export async function openExternal(os: OsFamily, url: string): Promise<void> {
  const call = openerCall(os, new URL(url).href);
  const code = await runOnItsOwn(call);
  if (code !== 0) throw new Error(`the system could not open ${url} (${call.program}: ${code})`);
}

/** Whole addresses and whole paths never look like an option. */
export function openerCall(os: OsFamily, target: string): ProgramCall {
  switch (os) {
    case 'linux':
      return { program: 'xdg-open', args: [target] };
    case 'darwin':
      return { program: 'open', args: [target] };
    case 'win32': {
      const script = `
        $ErrorActionPreference = 'Stop'
        $address = New-Object System.Diagnostics.ProcessStartInfo $env:ADDRESS
        $address.UseShellExecute = $true
        [void][System.Diagnostics.Process]::Start($address)`;
      return windowsScript(script, { ADDRESS: target });
    }
  }
}
