import { expect, test } from 'vitest';
import { isNewerRelease, shownReleaseVersion } from './release-version.ts';

test.each([
  ['0.1.10', '0.1.9', true],
  ['0.1.9', '0.1.10', false],
  ['v1.0.0', '0.9.9', true],
  ['1.0.0', '1.0.0', false],
  ['1.0.0', '1.0.0-nightly.20300101', true],
  ['1.0.0-nightly.20300101', '1.0.0', false],
  ['1.0.0-nightly.20300102', '1.0.0-nightly.20300101', true],
  ['1.2', '1.0.0', false],
  ['2.0.0', '1.2', false],
])('%s is newer than %s: %s', (candidate, current, isNewer) => {
  expect(isNewerRelease(candidate, current)).toBe(isNewer);
});

test.each([
  ['0.1.5', '0.1.005'],
  ['1.0.12-nightly.20300101', '1.0.012-nightly.20300101'],
  ['01.1.5', '01.1.5'],
])('%s is shown as %s', (version, shown) => {
  expect(shownReleaseVersion(version)).toBe(shown);
});
