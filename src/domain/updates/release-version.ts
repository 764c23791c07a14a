/** How versions of the application compare, and how they are shown. */

const RELEASE_NUMBERS = /^v?(\d+)\.(\d+)\.(\d+)(?:-nightly\.(\d{8})(?![A-Za-z0-9]))?/;
const NIGHTLY_VERSION = /^v?\d+\.\d+\.\d+-nightly\.\d{8}(?![A-Za-z0-9])/;
const SEMVER_RELEASE = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(\d{1,3})(-nightly\.\d{8})?$/;

/** False also for what is no version. A release is newer than the nightly builds before it. */
export function isNewerRelease(candidate: string, current: string): boolean {
  const one = RELEASE_NUMBERS.exec(candidate.trim());
  const other = RELEASE_NUMBERS.exec(current.trim());
  if (!one || !other) return false;
  for (const place of [1, 2, 3]) {
    const difference = Number(one[place]) - Number(other[place]);
    if (difference !== 0) return difference > 0;
  }
  const [night, currentNight] = [one[4], other[4]];
  if (night === undefined) return currentNight !== undefined;
  return currentNight !== undefined && night > currentNight;
}

export function isNightlyVersion(version: string): boolean {
  return NIGHTLY_VERSION.test(version.trim());
}

/** With three digits for the last number, as "0.1.005". */
export function shownReleaseVersion(version: string): string {
  const found = SEMVER_RELEASE.exec(version.trim());
  if (!found) return version;
  const [, major, minor, patch = '', night = ''] = found;
  return `${major}.${minor}.${patch.padStart(3, '0')}${night}`;
}
