/** Where macOS and Windows keep the one secret of this application for the user. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import type { KeyringAnswer, SecretKeeper } from '../keyring.ts';
import { type ProgramCall, runProgram, windowsScript } from '../run-program.ts';
import { WINDOWS_SCRIPTS } from './windows-scripts.ts';

const MAC_TOOL = '/usr/bin/security';
const MAC_HAS_NONE = 44;

export class MacKeychain implements SecretKeeper {
  readonly #service: string;
  readonly #account: string;

  constructor(service: string, account: string) {
    this.#service = service;
    this.#account = account;
  }

  async isThere(): Promise<boolean> {
    return true;
  }

  async read(): Promise<KeyringAnswer> {
    const { code, output } = await runProgram(readCall(this.#service, this.#account));
    if (code === MAC_HAS_NONE) return { state: 'missing' };
    return code === 0 ? { state: 'open', secret: output.trim() } : { state: 'locked' };
  }

  async write(secret: string): Promise<void> {
    const call = writeCall(this.#service, this.#account, secret);
    const { code, complaints } = await runProgram(call);
    if (code !== 0) throw new Error(`the keychain refuses: ${complaints.trim()}`);
  }
}

function readCall(service: string, account: string): ProgramCall {
  return {
    program: MAC_TOOL,
    args: ['find-generic-password', '-s', service, '-a', account, '-w'],
  };
}

/** The tool reads whole commands from its input, where nobody else sees them. */
export function writeCall(service: string, account: string, secret: string): ProgramCall {
  const words = ['add-generic-password', '-U', '-s', service, '-a', account, '-w', secret];
  const quoted = words.map(word => `"${word.replace(/["\\]/g, '\\$&')}"`);
  return { program: MAC_TOOL, args: ['-i'], input: `${quoted.join(' ')}\n` };
}

/** Windows seals for its user, and leaves it to us where that lies. */
export class WindowsKeyring implements SecretKeeper {
  readonly #file: string;

  constructor(folder: string) {
    this.#file = join(folder, 'vault.key');
  }

  async isThere(): Promise<boolean> {
    return true;
  }

  async read(): Promise<KeyringAnswer> {
    const sealed = await readFile(this.#file, 'utf8').catch(tolerateMissing);
    if (sealed === null) return { state: 'missing' };
    return { state: 'open', secret: await ask('open-secret', { sealed }) };
  }

  async write(secret: string): Promise<void> {
    writeFileAtomicSync(this.#file, await ask('seal-secret', { secret }), { mode: 0o600 });
  }
}

async function ask(name: 'seal-secret' | 'open-secret', input: object): Promise<string> {
  const call = { ...windowsScript(WINDOWS_SCRIPTS[name], {}), input: JSON.stringify(input) };
  const { code, output, complaints } = await runProgram(call);
  if (code !== 0) throw new Error(`Windows refuses: ${complaints.trim()}`);
  return String(JSON.parse(output));
}
