/** What the answers of wsl.exe mean. Windows says them in its own language, and seldom by a code. */
import { cutText } from '../../../../shared/plain-text.ts';
import {
  type ExecResult,
  type PreflightResult,
  SandboxError,
  type UnsupportedReason,
} from '../sandbox-driver.ts';

const DETAIL_MAX = 300;

const WSL_MISSING = 0x8007_019e;
const DEFAULT_DISTRO_NOT_FOUND = 0x8004_0301;
const DISTRO_NOT_FOUND = 0x8004_0302;
const VIRTUALIZATION_OFF = 0x8037_0102;
/** The service timed out or was busy. */
const TRANSIENT: readonly number[] = [0x8007_274c, 0x8007_05b4, 0x8007_00aa];

type Failure = Extract<PreflightResult, { readonly ok: false }>;

/** The exit code as Windows means it, and the codes that stand in what was said. */
function wslCodes(result: ExecResult): readonly number[] {
  const told = outputOf(result).matchAll(/\b0x([\da-f]{8})\b/gi);
  const codes = Array.from(told, ([, digits = '']) => Number.parseInt(digits, 16));
  return result.code === null ? codes : [result.code >>> 0, ...codes];
}

export function failureReason(
  result: ExecResult,
  diagnostic = outputOf(result),
): Extract<UnsupportedReason, 'wsl-missing' | 'virtualization-off' | 'unknown'> {
  const codes = wslCodes(result);
  if (codes.includes(WSL_MISSING)) return 'wsl-missing';
  if (codes.includes(VIRTUALIZATION_OFF) || /\bHCS_E_HYPERV_NOT_INSTALLED\b/.test(diagnostic)) {
    return 'virtualization-off';
  }
  // wsl.exe itself could not be started.
  if (result.code === null && !result.timedOut) return 'wsl-missing';
  const missing =
    /(?:windows subsystem for linux|подсистема windows для linux).*(?:not installed|не установлен)/iu;
  if (missing.test(diagnostic)) return 'wsl-missing';
  if (/virtualization|виртуализац|bios/iu.test(diagnostic)) return 'virtualization-off';
  if (/not installed|не установлен|is not recognized|не является/iu.test(diagnostic)) {
    return 'wsl-missing';
  }
  return 'unknown';
}

export function wslStatusFailure(result: ExecResult): Failure {
  const diagnostic = outputOf(result).trim();
  const detail = cutText(diagnostic, DETAIL_MAX) || 'wsl --status failed';
  return { ok: false, reason: failureReason(result, diagnostic), detail };
}

/** Tells a computer that can't have a virtual machine from one where this start failed. */
export function wslStartupError(result: ExecResult, message: string): Error {
  const reason = failureReason(result);
  return reason === 'unknown' ? new Error(message) : new SandboxError(reason, message);
}

export function isTransientWslFailure(result: ExecResult): boolean {
  return result.timedOut || wslCodes(result).some(code => TRANSIENT.includes(code));
}

export function hasNoWslDistributions(result: ExecResult): boolean {
  const said =
    /\bWSL_E_DEFAULT_DISTRO_NOT_FOUND\b|Windows Subsystem for Linux has no installed distributions|нет установленных дистрибутивов/iu;
  return (
    !result.timedOut &&
    (wslCodes(result).includes(DEFAULT_DISTRO_NOT_FOUND) || said.test(outputOf(result)))
  );
}

export function isWslDistributionAbsent(result: ExecResult): boolean {
  if (hasNoWslDistributions(result)) return true;
  return (
    !result.timedOut &&
    (wslCodes(result).includes(DISTRO_NOT_FOUND) ||
      /\bWSL_E_DISTRO_NOT_FOUND\b/i.test(outputOf(result)))
  );
}

function outputOf({ stdout, stderr }: ExecResult): string {
  return `${stdout}\n${stderr}`;
}
