import type { PowerEvent } from '../../shell/shell.ts';
import type { ShellPlatform } from './shell-platform.ts';

/**
 * The same platform, whose power events reach nobody once the application closes. Every
 * subscription is noted in `offs`.
 */
export function followPower(
  platform: ShellPlatform,
  closed: () => boolean,
  offs: (() => void)[],
): ShellPlatform {
  const onPower = (event: PowerEvent, listener: () => void) => {
    const off = platform.onPower(event, () => {
      if (!closed()) listener();
    });
    offs.push(off);
    return off;
  };
  return Object.create(platform, { onPower: { value: onPower, enumerable: true } });
}
