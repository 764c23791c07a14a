import { expect, test } from 'vitest';
import type { ExecResult } from '../sandbox-driver.ts';
import {
  failureReason,
  hasNoWslDistributions,
  isTransientWslFailure,
  isWslDistributionAbsent,
} from './wsl-status.ts';

const result = (fields: Partial<ExecResult>): ExecResult => ({
  code: 1,
  stdout: '',
  stderr: '',
  timedOut: false,
  ...fields,
});

test.each([
  [{ code: -2147024482 }, 'wsl-missing'],
  [{ code: null, stderr: 'spawn wsl.exe ENOENT' }, 'wsl-missing'],
  [{ code: null, timedOut: true }, 'unknown'],
  [{ stdout: 'Error code: 0x80370102' }, 'virtualization-off'],
  [{ stdout: 'Error: 0x8007019E. Turn on virtualization.' }, 'wsl-missing'],
  [{ stderr: 'Wsl/Service/CreateInstance/HCS_E_HYPERV_NOT_INSTALLED' }, 'virtualization-off'],
  [{ stdout: 'Включите виртуализацию в BIOS' }, 'virtualization-off'],
  [{ stdout: 'ПОДСИСТЕМА WINDOWS для Linux в BIOS НЕ УСТАНОВЛЕНА' }, 'wsl-missing'],
  [{ stderr: "'wsl.exe' is not recognized" }, 'wsl-missing'],
  [{ stderr: 'Catastrophic failure' }, 'unknown'],
])('%j means %s', (fields, reason) => {
  expect(failureReason(result(fields))).toBe(reason);
});

test('a busy service, no distribution at all and a missing one are told apart', () => {
  const told = (fields: Partial<ExecResult>) =>
    [isTransientWslFailure, hasNoWslDistributions, isWslDistributionAbsent].map(each =>
      each(result(fields)),
    );
  expect(told({ stderr: 'Error code: 0x8007274c' })).toEqual([true, false, false]);
  const none = 'Windows Subsystem for Linux has no installed distributions.';
  expect(told({ stdout: none })).toEqual([false, true, true]);
  expect(told({ stdout: none, timedOut: true })).toEqual([true, false, false]);
  expect(told({ stdout: 'Wsl/Service/WSL_E_DISTRO_NOT_FOUND' })).toEqual([false, false, true]);
});
