/** Names that stand beside icons. */
import { type ModelVendor, VENDOR_LABEL } from '../../domain/models/model-vendor.ts';
import { hasTextKey, type Translator } from './translator.ts';

type DevicePlatform = 'darwin' | 'linux' | 'win32' | 'web';

export function platformIcon(platform: DevicePlatform): 'laptop' | 'globe' | 'monitor' {
  if (platform === 'darwin') return 'laptop';
  return platform === 'web' ? 'globe' : 'monitor';
}

export function platformName(platform: DevicePlatform, webLabel = 'Web'): string {
  return { darwin: 'macOS', win32: 'Windows', linux: 'Linux', web: webLabel }[platform];
}

export function vendorName(t: Translator, vendor: ModelVendor): string {
  const label = VENDOR_LABEL[vendor];
  return hasTextKey(label) ? t(label) : label;
}

/** The first letters of the first two words. */
export function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map(word => (Array.from(word)[0] ?? '').toUpperCase()).join('');
}
