/** Runs the shells of the Terminal pane, each where the agent of its chat works. */
import { randomBytes } from 'node:crypto';
import type { TerminalEvent, TerminalTab } from '../../../domain/terminals/terminal-tab.ts';
import { OperationEpochs } from '../../../shared/operation-epochs.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { PseudoTerminal, SpawnPseudoTerminal } from '../../../shell/system/pseudo-terminal.ts';
import type { TerminalLaunch } from '../sandbox/sandbox-driver.ts';
import { TextTail } from './text-tail.ts';

const BACKLOG_CHARS = 262_144;
/** What comes after a pause, such as the echo of a key, is sent at once; what follows is gathered. */
const GATHER_MS = 8;
/** Nobody reads so much in that time, and larger pieces of a flood are less work for the page. */
const FLOOD_CHARS = 16_384;
const GATHER_FLOOD_MS = 33;
const EXITED_KEEP_MS = 5 * 60_000;
const MAX_EXITED_KEPT = 16;
const MAX_TERMINALS_TOTAL = 16;
const MAX_TERMINALS_PER_CHAT = 8;

export interface TerminalServiceOptions {
  readonly spawn: SpawnPseudoTerminal;
  /** The shell for a chat; its environment starts when it isn't running. */
  readonly command: (chatId: string) => Promise<TerminalLaunch>;
  readonly emit: (event: TerminalEvent) => void;
  readonly log?: (line: string) => void;
}

interface TerminalSession {
  readonly id: string;
  readonly chatId: string;
  readonly proc: PseudoTerminal;
  /** Releases what the shell needed; the first call counts. */
  readonly dispose: () => Promise<void>;
  readonly backlog: TextTail;
  /** Output that isn't sent yet. */
  pending: string;
  /** While it runs, output is gathered. */
  timer: NodeJS.Timeout | null;
  /** Its rank among all that have ended; 0 while it lives. */
  exitOrder: number;
  cleanup: NodeJS.Timeout | null;
}

export class TerminalService {
  readonly #options: TerminalServiceOptions;
  /** In the order in which they were opened. */
  readonly #sessions = new Map<string, TerminalSession>();
  /** Limits count what lives: so a burst of opens goes one by one. */
  readonly #opening = new SerialQueue();
  readonly #epochs = new OperationEpochs('operation-cancelled');
  #exits = 0;

  constructor(options: TerminalServiceOptions) {
    this.#options = options;
  }

  list(chatId: string): readonly TerminalTab[] {
    const sessions = [...this.#sessions.values()].filter(session => session.chatId === chatId);
    // What a backlog holds must not be told again after it.
    for (const session of sessions) this.#flush(session);
    return sessions.map(({ id, backlog, exitOrder }) => ({
      id,
      chatId,
      backlog: backlog.text,
      exited: exitOrder > 0,
    }));
  }

  open(chatId: string, cols: number, rows: number): Promise<TerminalTab> {
    const assertWanted = this.#epochs.capture(chatId);
    return this.#opening.run('open', async () => {
      assertWanted();
      this.#assertRoom(chatId);
      const command = await this.#options.command(chatId);
      const dispose = once(() => command.dispose?.());
      try {
        assertWanted();
        const { file, args, cwd, env = process.env } = command;
        const options = { name: 'xterm-256color', cols, rows, cwd, env: { ...env } };
        const proc = await this.#options.spawn(file, args, options);
        try {
          assertWanted();
        } catch (error) {
          await proc.kill().catch(() => {});
          throw error;
        }
        return this.#add(chatId, proc, dispose);
      } catch (error) {
        await dispose();
        throw error;
      }
    });
  }

  write(id: string, data: string): void {
    this.#use(id, 'write', proc => proc.write(data));
  }

  resize(id: string, cols: number, rows: number): void {
    this.#use(id, 'resize', proc => proc.resize(cols, rows));
  }

  /** Done when nothing of it runs any more. No event tells it: who closes knows. */
  async close(id: string): Promise<void> {
    const session = this.#sessions.get(id);
    if (!session) return;
    this.#forget(session);
    if (session.timer) clearTimeout(session.timer);
    if (session.exitOrder === 0) {
      await session.proc.kill().catch(error => this.#log(session, 'close', error));
    }
    await session.dispose();
  }

  /** Of a chat, or all; those that are just being opened too. */
  async closeAll(chatId?: string): Promise<void> {
    if (chatId === undefined) this.#epochs.invalidateAll();
    else this.#epochs.advance(chatId);
    const concerned = [...this.#sessions.values()].filter(
      session => chatId === undefined || session.chatId === chatId,
    );
    await Promise.all(concerned.map(({ id }) => this.close(id)));
  }

  #assertRoom(chatId: string): void {
    const live = [...this.#sessions.values()].filter(({ exitOrder }) => exitOrder === 0);
    const ofChat = live.filter(session => session.chatId === chatId);
    if (ofChat.length >= MAX_TERMINALS_PER_CHAT) throw new Error('terminal-per-task-limit');
    if (live.length >= MAX_TERMINALS_TOTAL) throw new Error('terminal-total-limit');
  }

  #add(chatId: string, proc: PseudoTerminal, dispose: () => Promise<void>): TerminalTab {
    const id = `term_${randomBytes(8).toString('hex')}`;
    const session: TerminalSession = {
      id,
      chatId,
      proc,
      dispose,
      backlog: new TextTail(BACKLOG_CHARS),
      pending: '',
      timer: null,
      exitOrder: 0,
      cleanup: null,
    };
    this.#sessions.set(id, session);
    // Whoever opens it learns its id before its first output.
    this.#gather(session, GATHER_MS);
    proc.onData(data => this.#take(session, data));
    proc.onExit(({ exitCode }) => this.#exited(session, exitCode));
    this.#options.log?.(`terminal ${id} opened for ${chatId}`);
    return { id, chatId, backlog: '', exited: false };
  }

  #isLive(session: TerminalSession): boolean {
    return this.#sessions.get(session.id) === session && session.exitOrder === 0;
  }

  #take(session: TerminalSession, data: string): void {
    if (!this.#isLive(session)) return;
    session.backlog.append(data);
    session.pending += data;
    if (!session.timer) this.#flush(session);
  }

  #flush(session: TerminalSession): void {
    if (session.timer) clearTimeout(session.timer);
    session.timer = null;
    const data = session.pending;
    if (data === '') return;
    session.pending = '';
    this.#gather(session, data.length < FLOOD_CHARS ? GATHER_MS : GATHER_FLOOD_MS);
    this.#options.emit({ type: 'data', id: session.id, data });
  }

  #gather(session: TerminalSession, milliseconds: number): void {
    session.timer = setTimeout(() => this.#flush(session), milliseconds);
  }

  #exited(session: TerminalSession, code: number): void {
    if (!this.#isLive(session)) return;
    this.#flush(session);
    this.#exits += 1;
    session.exitOrder = this.#exits;
    this.#options.emit({ type: 'exit', id: session.id, code });
    void session.dispose();
    session.cleanup = setTimeout(() => this.#forget(session), EXITED_KEEP_MS).unref();
    const ended = [...this.#sessions.values()]
      .filter(({ exitOrder }) => exitOrder > 0)
      .toSorted((one, other) => other.exitOrder - one.exitOrder);
    for (const old of ended.slice(MAX_EXITED_KEPT)) this.#forget(old);
  }

  #forget(session: TerminalSession): void {
    if (session.cleanup) clearTimeout(session.cleanup);
    this.#sessions.delete(session.id);
  }

  /** What goes wrong is the end of the shell, which tells itself. */
  #use(id: string, action: string, use: (proc: PseudoTerminal) => void): void {
    const session = this.#sessions.get(id);
    if (!session || session.exitOrder > 0) return;
    try {
      use(session.proc);
    } catch (error) {
      this.#log(session, action, error);
    }
  }

  #log({ id }: TerminalSession, action: string, error: unknown): void {
    this.#options.log?.(`terminal ${id} ${action} failed: ${messageOf(error)}`);
  }
}

function once(work: () => void): () => Promise<void> {
  let done: Promise<void> | undefined;
  return () => {
    done ??= Promise.resolve()
      .then(work)
      .catch(() => {});
    return done;
  };
}
