/**
 * What macOS and Windows do only for programs of their own: fixed scripts ask them for it. Texts of the
 * user and secrets reach a script through its standard input, never as a part of it or of a command line.
 */
import { type ProgramCall, runProgram, windowsScript } from '../run-program.ts';
import { MAC_SCRIPTS } from './mac-scripts.ts';
import { WINDOWS_SCRIPTS } from './windows-scripts.ts';

export type NativeSystem = 'darwin' | 'win32';
export type ScriptName = keyof typeof MAC_SCRIPTS & keyof typeof WINDOWS_SCRIPTS;

export function nativeCall(os: NativeSystem, name: ScriptName, input: object): ProgramCall {
  // Consoles of Windows read other signs in an alphabet of their own.
  const ascii = JSON.stringify(input).replace(
    /[^ -~]/g,
    sign => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  if (os === 'win32') return { ...windowsScript(WINDOWS_SCRIPTS[name], {}), input: ascii };
  return {
    program: '/usr/bin/osascript',
    args: ['-l', 'JavaScript', '-e', MAC_SCRIPTS[name]],
    input: ascii,
  };
}

/** What the script answers; fails with its complaints. */
export async function askSystem(
  os: NativeSystem,
  name: ScriptName,
  input: object,
  signal?: AbortSignal,
): Promise<unknown> {
  const { code, output, complaints } = await runProgram(nativeCall(os, name, input), signal);
  if (code !== 0) throw new Error(complaints.trim() || `the system refuses (${name})`);
  return output.trim() === '' ? null : JSON.parse(output);
}
