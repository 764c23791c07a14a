/** An imported server that runs on this computer, spoken to over its input and output. */
import { setTimeout as pause } from 'node:timers/promises';
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js';
import { ReadBuffer, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import spawn from 'cross-spawn';
import type { HostedCommand } from '../../../../domain/connectors/connector-imports.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { wrapChild } from '../../sandbox/child-process.ts';
import type { ChildHandle } from '../../sandbox/sandbox-driver.ts';

/** Where a network reads what passes, only its own certificates lead anywhere. They are no secrets. */
const CERTIFICATE_VARIABLES = ['NODE_EXTRA_CA_CERTS', 'SSL_CERT_FILE', 'SSL_CERT_DIR'] as const;

/** Time to put its files in order once nobody speaks to it any more. */
const FAREWELL_MS = 2000;

export class HostedStdioTransport implements Transport {
  onclose?: () => void;
  onerror?: (error: Error) => void;
  onmessage?: (message: JSONRPCMessage) => void;
  readonly #server: HostedCommand;
  readonly #received = new ReadBuffer();
  #child: ChildHandle | undefined;

  constructor(server: HostedCommand) {
    this.#server = server;
  }

  /** It gets its own variables and the few that every program needs, never all of this application's. */
  async start(): Promise<void> {
    const { command, args, env, cwd } = this.#server;
    const running = Promise.withResolvers<void>();
    const started = spawn(command, [...args], {
      env: { ...getDefaultEnvironment(), ...certificateVariables(), ...env },
      ...(cwd !== undefined && { cwd }),
      stdio: ['pipe', 'pipe', 'ignore'],
      windowsHide: true,
      // Its background work is found by the group when it ends.
      detached: process.platform !== 'win32',
    });
    started.once('spawn', running.resolve);
    started.on('error', error => {
      running.reject(error);
      this.onerror?.(error);
    });
    started.once('close', () => this.onclose?.());
    const child = wrapChild(started);
    this.#child = child;
    child.stdout.on('data', (chunk: Buffer) => this.#receive(chunk));
    await running.promise;
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const stdin = this.#child?.stdin;
    if (!stdin?.writable) throw new Error('Not connected');
    await new Promise<void>((resolve, reject) => {
      stdin.write(serializeMessage(message), error => (error ? reject(error) : resolve()));
    });
  }

  /** Done when everything that the command has started is gone too. */
  readonly close = singleFlight(async () => {
    const child = this.#child;
    if (!child) return;
    child.stdin?.end();
    await Promise.race([child.exited, pause(FAREWELL_MS, undefined, { ref: false })]);
    await child.kill();
    this.#received.clear();
  });

  #receive(chunk: Buffer): void {
    try {
      this.#received.append(chunk);
    } catch (error) {
      this.#fail(error);
      // It holds more than any message may have.
      this.close().catch(() => {});
      return;
    }
    for (;;) {
      try {
        const message = this.#received.readMessage();
        if (message === null) return;
        this.onmessage?.(message);
      } catch (error) {
        this.#fail(error);
      }
    }
  }

  #fail(error: unknown): void {
    this.onerror?.(error instanceof Error ? error : new Error(String(error)));
  }
}

function certificateVariables() {
  return Object.fromEntries(
    CERTIFICATE_VARIABLES.flatMap(name => {
      const value = process.env[name];
      return value === undefined ? [] : [[name, value]];
    }),
  );
}
