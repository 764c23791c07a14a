import { firewallRuleArgs } from '../../services/sandbox/firewall-rule.ts';

/** The command with which Windows asks the user to let the virtual machine reach the program. */
export function firewallRequest(program: string): readonly string[] {
  const args = firewallRuleArgs(program).map(quoted).join(' ');
  const script = `$netsh = Start-Process -FilePath netsh -ArgumentList '${args.replaceAll("'", "''")}' -Verb RunAs -Wait -WindowStyle Hidden -PassThru; exit $netsh.ExitCode`;
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  return ['powershell.exe', '-NoProfile', '-NonInteractive', '-EncodedCommand', encoded];
}

function quoted(argument: string): string {
  return /\s/.test(argument) ? `"${argument.replaceAll('"', '')}"` : argument;
}
