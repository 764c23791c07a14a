/**
 * One terminal on a server. Its shell lives there: when the line breaks, the terminal comes back to it
 * and goes on reading where it was cut off.
 */
import { z } from 'zod';
import type { TerminalEvent, TerminalTab } from '../../../../domain/terminals/terminal-tab.ts';
import { reconnectDelay } from '../../opencode/runtime/follow-events.ts';
import { isMissing, replyTo } from '../../server-chats/engine-answers.ts';
import type { RemoteBinding } from '../../server-chats/journal-records.ts';
import { TextTail } from '../../terminals/text-tail.ts';
import type { RemoteClients } from '../connections/remote-clients.ts';
import { BACKLOG_CHARS, type StoredTerminal } from './stored-terminals.ts';
import { TerminalAttachHttpError, TerminalSocket } from './terminal-socket.ts';

/** What comes within so short a time is told together, but for the first of it. */
const FLUSH_MS = 16;
const PENDING_CHARS_MAX = 262_144;
const WITHOUT_TICKETS: readonly (number | undefined)[] = [404, 405];

const ticketSchema = z.object({
  ticket: z.string().min(1).max(4096),
  expires_in: z.number().positive().max(300),
});

/** The engine that runs the shell. */
export interface TerminalContext {
  readonly binding: RemoteBinding;
  readonly client: RemoteClients;
  /** Fails when the chat has moved on since, or its server was away. */
  assertCurrent(): Promise<void>;
}

export interface RemoteTerminalServices {
  context(terminal: StoredTerminal): Promise<TerminalContext>;
  /** Whether it makes sense to try. */
  isReachable(terminal: StoredTerminal): boolean;
  emit(event: TerminalEvent): void;
  /** Something has changed that is to be kept; `soon` is early enough for the cursor. */
  changed(soon?: boolean): void;
}

export class RemoteTerminal {
  readonly #services: RemoteTerminalServices;
  readonly #backlog = new TextTail(BACKLOG_CHARS);
  #stored: StoredTerminal;
  #socket: TerminalSocket | null = null;
  #attaching: Promise<void> | null = null;
  /** In a row. */
  #failures = 0;
  #reconnecting: NodeJS.Timeout | undefined;
  #pending = '';
  #flushing: NodeJS.Timeout | undefined;
  #isGone = false;

  constructor(stored: StoredTerminal, services: RemoteTerminalServices) {
    this.#stored = stored;
    this.#services = services;
  }

  get stored(): StoredTerminal {
    return this.#stored;
  }

  get tab(): TerminalTab {
    // What the backlog holds must not be told again after it.
    this.#flush();
    const { id, chatId, exited } = this.#stored;
    return { id, chatId, backlog: this.#backlog.text, exited };
  }

  /** The socket, when something can be typed. */
  get line(): TerminalSocket | null {
    return this.#socket?.isOpen ? this.#socket : null;
  }

  attach(): Promise<void> {
    if (this.line || this.#stored.exited) return Promise.resolve();
    this.#attaching ??= this.#connect().finally(() => {
      this.#attaching = null;
    });
    return this.#attaching;
  }

  reconnect(): void {
    const isBusy = this.#reconnecting !== undefined || this.#socket !== null;
    if (this.#isGone || isBusy || this.#stored.exited) return;
    if (!this.#services.isReachable(this.#stored)) return;
    this.#reconnecting = setTimeout(() => {
      this.#reconnecting = undefined;
      this.#failures += 1;
      this.attach().catch(() => this.reconnect());
    }, reconnectDelay(this.#failures)).unref();
  }

  /** The server is away: the socket may not know that yet. */
  disconnected(): void {
    this.#socket?.end();
  }

  exit(): void {
    if (this.#isGone || this.#stored.exited) return;
    this.#flush();
    this.#stored = { ...this.#stored, exited: true };
    this.#socket?.end();
    this.#services.changed();
    this.#services.emit({ type: 'exit', id: this.#stored.id, code: null });
  }

  /** Nothing more is heard of it; the shell itself goes on. */
  dispose(): void {
    this.#isGone = true;
    clearTimeout(this.#reconnecting);
    clearTimeout(this.#flushing);
    this.#pending = '';
    this.#socket?.end();
    this.#socket = null;
  }

  async #connect(): Promise<void> {
    const context = await this.#services.context(this.#stored);
    const { client, binding } = context;
    const { directory } = binding;
    const { ptyId } = this.#stored;
    const shell = await replyTo(client.v2.pty.get({ ptyID: ptyId, directory }));
    await context.assertCurrent();
    if (isMissing(shell) || shell.data?.status === 'exited') return this.exit();
    if (shell.error !== undefined || !shell.data) {
      const { status } = shell.response ?? {};
      throw new TerminalAttachHttpError('remote-terminal-observation-unavailable', status);
    }
    const ticket = await this.#ticket(context);
    await context.assertCurrent();
    if (this.#isGone) return;
    const { cursor } = this.#stored;
    const socket: TerminalSocket = new TerminalSocket(
      client,
      { ptyId, directory, cursor, ticket },
      {
        text: output => this.#socket === socket && this.#take(output),
        cursor: position => {
          if (this.#socket === socket) this.#seek(position);
        },
        ended: () => this.#socket === socket && this.#ended(),
      },
    );
    this.#socket = socket;
    await socket.opened;
    try {
      await context.assertCurrent();
    } catch (error) {
      socket.end();
      throw error;
    }
    this.#failures = 0;
  }

  /** Null for a server that wants none. */
  async #ticket({ client, binding }: TerminalContext): Promise<string | null> {
    const place = { ptyID: this.#stored.ptyId, directory: binding.directory };
    const headers = { 'x-opencode-ticket': '1' };
    const { data, error, response } = await replyTo(client.v2.pty.connectToken(place, { headers }));
    const status = response?.status;
    if (error === undefined && data) return ticketSchema.parse(data).ticket;
    if (WITHOUT_TICKETS.includes(status)) return null;
    throw new TerminalAttachHttpError('remote-terminal-ticket-rejected', status);
  }

  #take(output: string): void {
    this.#backlog.append(output);
    this.#seek(this.#stored.cursor + output.length);
    this.#pending += output;
    // A key that was pressed is answered at once; a flood is told in few pieces, and never piles up.
    if (!this.#flushing || this.#pending.length >= PENDING_CHARS_MAX) this.#flush();
  }

  #seek(cursor: number): void {
    this.#stored = { ...this.#stored, cursor };
    this.#services.changed(true);
  }

  #flush(): void {
    clearTimeout(this.#flushing);
    this.#flushing = undefined;
    if (this.#pending === '') return;
    const data = this.#pending;
    this.#pending = '';
    this.#services.emit({ type: 'data', id: this.#stored.id, data });
    this.#flushing = setTimeout(() => this.#flush(), FLUSH_MS);
  }

  #ended(): void {
    this.#socket = null;
    this.#flush();
    this.#services.changed();
    this.reconnect();
  }
}
