/** This computer, as addresses write it. */
export const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]'];

const LOOPBACK_HOSTS_PATTERN = LOOPBACK_HOSTS.map(host => host.replace(/[.[\]]/g, '\\$&')).join(
  '|',
);

/** The origins under which the application's own pages may ask: from the disk, or from a server here. */
export const APP_ORIGIN = new RegExp(
  `^(?:file://|null|https?://(?:${LOOPBACK_HOSTS_PATTERN})(?::\\d{1,5})?)$`,
);
