import type { Store } from '../services/store/store.ts';
import type { ShellPlatform } from './shell-platform.ts';

/** What the port families are given: every service that a page can reach. */
export interface PortContext {
  readonly platform: ShellPlatform;
  readonly store: Store;
  /** The folder of the opened profile. */
  readonly userData: string;
  /** Who makes the running call: a window's id, or "window" for the application itself. */
  caller(): string;
}

export type PortHandler = (...args: never[]) => Promise<unknown>;

/** Builds the handlers of one family, each under its full name: "update.state". */
export type PortFamily = (context: PortContext) => Readonly<Record<string, PortHandler>>;
