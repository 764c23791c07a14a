/** How the account's devices are named, and what is said of those that are away. */
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import { formatShortTime } from '../texts/formats.ts';
import type { Translator } from '../texts/translator.ts';

/** A browser says more than one name; the first of these is its own. */
const BROWSERS = [
  ['Edge', /\bEdg(?:A|iOS)?\//],
  ['Opera', /\bOP(?:R|iOS)\//],
  ['Firefox', /\b(?:Firefox|FxiOS)\//],
  ['Chrome', /\b(?:Chrome|CriOS)\//],
  ['Safari', /\bSafari\//],
] as const;

function browserNameOf(userAgent: string): string {
  return BROWSERS.find(([, token]) => token.test(userAgent))?.[0] ?? 'Browser';
}

/** The web edition is open in several browsers at times: this one is named. */
export function deviceDisplayName(
  { name, platform, self }: Pick<RemoteDevice, 'name' | 'platform' | 'self'>,
  userAgent: string,
): string {
  return self && platform === 'web' ? `${name} — ${browserNameOf(userAgent)}` : name;
}

/** Since when the device can't be reached; null for one that can. */
export function absenceText(
  t: Translator,
  { presence, presenceAt }: Pick<RemoteDevice, 'presence' | 'presenceAt'>,
): string | null {
  if (presence !== 'sleeping' && presence !== 'offline') return null;
  if (presenceAt === null) return t(`peers.presence.${presence}`);
  const time = formatShortTime(presenceAt, t.language);
  return t(presence === 'sleeping' ? 'peers.sleptAt' : 'peers.seenAt', { time });
}

interface DeviceStanding {
  /** The page is open in the web edition. */
  readonly web: boolean;
  /** This computer lets others drive it. */
  readonly hosting: boolean;
  readonly blocked: boolean;
}

/** How things stand between the device and this one. */
export function deviceStatusText(
  t: Translator,
  device: RemoteDevice,
  { web, hosting, blocked }: DeviceStanding,
): string {
  if (device.self) {
    if (web) return t('peers.web.limits');
    return t(hosting ? 'peers.hostingOn' : 'peers.hostingOffHere');
  }
  if (blocked) return t('peers.blocked');
  if (device.platform === 'web') return t('peers.web.limits');
  if (!device.hosting) return t('peers.hostingOff');
  return absenceText(t, device) ?? t(`peers.presence.${device.presence}`);
}
