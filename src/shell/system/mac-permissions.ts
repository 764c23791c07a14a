/** What macOS lets this application do. Its own functions tell; fixed scripts reach them. */
import type { OsFamily, PermissionApis } from '../shell.ts';
import { type ProgramCall, runProgram } from './run-program.ts';

const SCRIPTS = {
  isTrusted: "ObjC.import('ApplicationServices'); $.AXIsProcessTrusted()",
  askForTrust:
    "ObjC.import('ApplicationServices'); " +
    '$.AXIsProcessTrustedWithOptions($({ AXTrustedCheckOptionPrompt: true }))',
  maySeeScreen: "ObjC.import('CoreGraphics'); $.CGPreflightScreenCaptureAccess()",
  askForScreen: "ObjC.import('CoreGraphics'); $.CGRequestScreenCaptureAccess()",
} as const;

export function macPermissions(os: OsFamily): PermissionApis {
  const ask = async (question: keyof typeof SCRIPTS): Promise<boolean> => {
    if (os !== 'darwin') return false;
    const { code, output, complaints } = await runProgram(permissionCall(question));
    if (code !== 0) throw new Error(`macOS does not tell its permissions: ${complaints.trim()}`);
    return /^(true|1)$/.test(output.trim());
  };
  return {
    isTrustedAccessibilityClient: prompt => ask(prompt ? 'askForTrust' : 'isTrusted'),
    getMediaAccessStatus: async () => ((await ask('maySeeScreen')) ? 'granted' : 'not-determined'),
    async requestScreenCapture() {
      await ask('askForScreen');
    },
  };
}

function permissionCall(question: keyof typeof SCRIPTS): ProgramCall {
  return { program: '/usr/bin/osascript', args: ['-l', 'JavaScript', '-e', SCRIPTS[question]] };
}
