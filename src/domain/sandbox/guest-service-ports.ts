/** The loopback ports at which programs in a sandbox reach the services of this computer. */
export const GUEST_SERVICE_PORTS = { proxy: 3128, relay: 3129, bridge: 3130 } as const;
