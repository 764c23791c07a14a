/** The rule of the Windows firewall that the virtual machine needs, and how the user is asked for it. */

/** Lets the virtual machine's range of addresses reach the program, as arguments of "netsh". */
function firewallRuleArgs(program: string): readonly string[] {
  return [
    'advfirewall',
    'firewall',
    'add',
    'rule',
    'name=Tarn Verdal (WSL sandbox)',
    'dir=in',
    'action=allow',
    `program=${program}`,
    'enable=yes',
    'profile=any',
    'remoteip=172.16.0.0/12',
    'protocol=TCP',
  ];
}

/** The command with which Windows asks the user to let the virtual machine reach the program. */
export function firewallRequest(program: string): readonly string[] {
  const args = firewallRuleArgs(program).map(quoted).join(' ');
  // Who refuses leaves no process, and "exit" without a number would tell of a success.
  const script = `$ErrorActionPreference = 'Stop'; $netsh = Start-Process -FilePath netsh -ArgumentList '${args.replaceAll("'", "''")}' -Verb RunAs -Wait -WindowStyle Hidden -PassThru; exit $netsh.ExitCode`;
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  return ['powershell.exe', '-NoProfile', '-NonInteractive', '-EncodedCommand', encoded];
}

function quoted(argument: string): string {
  return /\s/.test(argument) ? `"${argument.replaceAll('"', '')}"` : argument;
}
