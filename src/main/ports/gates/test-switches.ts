import type { ShellPlatform } from '../../core/shell-platform.ts';

type TestSwitch =
  | 'TARN_VERDAL_TEST_SAVE_DIR'
  | 'TARN_VERDAL_TEST_PICK_FOLDER'
  | 'TARN_VERDAL_TEST_PICK_FILES'
  | 'TARN_VERDAL_TEST_SHELL_LOG'
  | 'TARN_VERDAL_TEST_CONFIRM_FALLBACK';

/** What stands in for the user's hand in tests; an installed build ignores it. */
export function testSwitch(
  platform: Pick<ShellPlatform, 'packaged'>,
  name: TestSwitch,
): string | undefined {
  return platform.packaged ? undefined : process.env[name] || undefined;
}
