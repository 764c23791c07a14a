/** What we use of the package, whose own types leave it out. */
import type { EventEmitter } from 'node:events';

declare module '@homebridge/dbus-native' {
  export function createConnection(options: { readonly stream: NodeJS.ReadWriteStream }): RawBus;

  /** Bodies are arrays with one value for each type of the signature. */
  export interface RawMessage {
    /** 1 call, 2 answer, 3 error, 4 signal. */
    readonly type: 1 | 2 | 3 | 4;
    readonly serial: number;
    readonly flags?: number;
    readonly replySerial?: number;
    readonly errorName?: string;
    readonly destination?: string | undefined;
    readonly sender?: string;
    readonly path?: string;
    readonly interface?: string;
    readonly member?: string;
    readonly signature?: string;
    readonly body?: readonly unknown[];
  }

  export interface RawBus extends EventEmitter<{ message: [RawMessage]; error: [Error]; end: [] }> {
    message(message: RawMessage): void;
    end(): void;
  }
}
