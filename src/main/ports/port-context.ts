import type { Services } from '../core/create-services.ts';

/** What the port families are given: every service that a page can reach. */
export type PortContext = Services;

export type PortHandler = (...args: never[]) => Promise<unknown>;

/** Builds the handlers of one family, each under its full name: "update.state". */
export type PortFamily = (context: PortContext) => Readonly<Record<string, PortHandler>>;
