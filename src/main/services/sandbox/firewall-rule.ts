/** Lets the virtual machine's range of addresses reach the program, as arguments of "netsh". */
export function firewallRuleArgs(program: string): readonly string[] {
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
