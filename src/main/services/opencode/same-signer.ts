/** Tells whether a program carries the same code signature as the application itself. */
import { execCollect } from '../sandbox/child-process.ts';

const TIMEOUT_MS = 30_000;
const OUTPUT_MAX = 1024 * 1024;

const POWERSHELL = 'powershell.exe -NoProfile -NonInteractive -ExecutionPolicy Bypass -Command';
const COMPARE_SIGNATURES = `
$binary = Get-AuthenticodeSignature -LiteralPath $env:TARN_SIG_BINARY
$app = Get-AuthenticodeSignature -LiteralPath $env:TARN_SIG_APP
$valid = $binary.Status -eq 'Valid' -and $app.Status -eq 'Valid'
if ($valid -and $binary.SignerCertificate.Thumbprint -eq $app.SignerCertificate.Thumbprint) {
  'same'
} else {
  "different:$($binary.Status):$($app.Status)"
}`;

export async function signedBySameSigner(
  program: string,
  application: string,
  os: NodeJS.Platform = process.platform,
): Promise<boolean> {
  if (os === 'win32') return sameCertificate(program, application);
  if (os === 'darwin') return sameTeam(program, application);
  return false;
}

async function sameCertificate(program: string, application: string): Promise<boolean> {
  // The module path of another PowerShell, from which we may have been started, breaks this one.
  const inherited = Object.entries(process.env).filter(([name]) => !/^psmodulepath$/i.test(name));
  const { code, stdout } = await run([...POWERSHELL.split(' '), COMPARE_SIGNATURES], {
    ...Object.fromEntries(inherited),
    TARN_SIG_BINARY: program,
    TARN_SIG_APP: application,
  });
  return code === 0 && stdout.trim() === 'same';
}

async function sameTeam(program: string, application: string): Promise<boolean> {
  const { code } = await run(['codesign', '--verify', '--strict', program]);
  if (code !== 0) return false;
  const [ours, theirs] = await Promise.all([teamOf(application), teamOf(program)]);
  return theirs !== null && theirs === ours;
}

async function teamOf(file: string): Promise<string | null> {
  const { stderr } = await run(['codesign', '-dv', '--verbose=2', file]);
  const team = /^TeamIdentifier=(.+)$/m.exec(stderr)?.[1]?.trim();
  return team === undefined || team === 'not set' ? null : team;
}

function run(command: readonly string[], env?: NodeJS.ProcessEnv) {
  return execCollect(command, {
    timeoutMs: TIMEOUT_MS,
    maxOutput: OUTPUT_MAX,
    ...(env && { env }),
  });
}
