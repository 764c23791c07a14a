export function ownTimezone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}

/** The current one first, as it need not be among those that this computer knows. */
export function timezoneOptions(
  current: string,
): readonly { readonly value: string; readonly label: string }[] {
  const zones = new Set([current, 'UTC', ...Intl.supportedValuesOf('timeZone')]);
  return [...zones].map(value => ({ value, label: value.replaceAll('_', ' ') }));
}
