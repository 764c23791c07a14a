import { developmentSwitches } from '../../development-switches.ts';
import type { ShellPlatform } from '../shell-platform.ts';

/** Opens addresses in the system's browser; a development run can ask for none. */
export function systemBrowser(
  platform: Pick<ShellPlatform, 'packaged' | 'openExternal'>,
): (url: string) => Promise<void> {
  const { noBrowser } = developmentSwitches(process.env, platform.packaged);
  return noBrowser ? async () => {} : url => platform.openExternal(url);
}
