import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { DesktopInstaller } from '../../../src/domain/updates/release-feed.ts';

/** For whom an installer is. */
export function installerLabel(
  t: Translator,
  { os, arch, ext }: Pick<DesktopInstaller, 'os' | 'arch' | 'ext'>,
): string {
  if (os === 'mac') {
    return t(arch === 'arm64' ? 'downloads.file.appleSilicon' : 'downloads.file.intel');
  }
  const system = ext === 'deb' || ext === 'rpm' ? ext : 'installer';
  const name = t(`downloads.file.${system}`);
  return arch === 'arm64' ? t('downloads.file.arm', { name }) : name;
}

/** The part and the size behind it, where that is known. */
export function withSize(t: Translator, part: string, size: number | null): string {
  return size === null ? part : `${part} · ${formatBytes(size, t.language)}`;
}

/** Null where the file is opened, and not installed by a command. */
export function linuxInstallCommand({
  ext,
  name,
}: Pick<DesktopInstaller, 'ext' | 'name'>): string | null {
  if (ext !== 'deb' && ext !== 'rpm') return null;
  return `sudo ${ext === 'deb' ? 'apt' : 'dnf'} install ./${name}`;
}
