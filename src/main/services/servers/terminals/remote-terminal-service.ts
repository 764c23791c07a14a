/** Opens shells on the servers where chats work, and keeps them over restarts of the application. */
import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { TerminalEvent, TerminalTab } from '../../../../domain/terminals/terminal-tab.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import type { ServiceEmitter } from '../../log/service-emitter.ts';
import type { RemoteAgentAuthority } from '../../server-chats/agent-authority.ts';
import { remoteScopeKey } from '../../server-chats/agent-bindings.ts';
import { answered, isMissing, replyTo } from '../../server-chats/engine-answers.ts';
import type { RemoteBinding } from '../../server-chats/journal-records.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import { RemoteTerminal, type TerminalContext } from './remote-terminal.ts';
import {
  readTerminals,
  type StoredTerminal,
  saveTerminals,
  TERMINALS_MAX,
} from './stored-terminals.ts';
import { TerminalAttachHttpError } from './terminal-socket.ts';

const TERMINALS_PER_CHAT = 8;
const INPUT_BYTES_MAX = 64 * 1024;
const SAVE_MS = 1000;
const [SIZE_MIN, SIZE_MAX] = [2, 1000];

const createdSchema = z.object({ id: remoteIdSchema, cwd: z.string().max(2048) });

export interface RemoteTerminalOptions {
  readonly store: Store;
  readonly authority: Pick<RemoteAgentAuthority, 'binding' | 'context'>;
  readonly connections: Pick<RemoteConnections, 'get' | 'subscribe' | 'scopeRetired'>;
  /** Of the chats on servers. */
  readonly events: Pick<ServiceEmitter<AgentEvent>, 'subscribe'>;
  readonly emit: (event: TerminalEvent) => void;
}

export class RemoteTerminalService {
  readonly #options: RemoteTerminalOptions;
  /** In the order in which they were opened. */
  readonly #terminals = new Map<string, RemoteTerminal>();
  /** The chats for which one is being opened, each as often as there are. */
  readonly #opening: string[] = [];
  readonly #epochs = new OperationEpochs('remote-terminal-create-outcome-unknown');
  readonly #subscriptions: readonly (() => void)[];
  #saving: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(options: RemoteTerminalOptions) {
    this.#options = options;
    for (const stored of readTerminals(options.store)) this.#add(stored);
    this.#subscriptions = [
      options.connections.subscribe(() => this.#connectionsChanged()),
      options.events.subscribe(event => {
        if (event.type === 'chat.removed') this.#forgetChat(event.chatId);
      }),
    ];
  }

  owns(id: string): boolean {
    return this.#terminals.has(id);
  }

  async list(chatId: string): Promise<readonly TerminalTab[]> {
    const scope = this.#options.authority.binding(chatId);
    await Promise.all(
      this.#of(chatId).map(async terminal => {
        if (!belongsTo(terminal.stored, scope) || this.#isRetired(scope)) return terminal.exit();
        await terminal.attach().catch(() => terminal.reconnect());
      }),
    );
    return this.#of(chatId).map(({ tab }) => tab);
  }

  async open(chatId: string, cols: number, rows: number): Promise<TerminalTab> {
    assertSize(cols, rows);
    this.#assertOpen();
    const assertWanted = this.#epochs.capture(chatId);
    for (const terminal of this.#terminals.values()) {
      if (terminal.stored.exited) this.#forget(terminal);
    }
    this.#save();
    this.#assertRoom(chatId);
    this.#opening.push(chatId);
    let terminal: RemoteTerminal;
    let context: TerminalContext;
    try {
      context = await this.#contextOf(chatId);
      terminal = this.#add(await this.#create(context, assertWanted));
    } finally {
      this.#opening.splice(this.#opening.indexOf(chatId), 1);
    }
    this.#save();
    const { id } = terminal.stored;
    await this.resize(id, cols, rows).catch(() => {});
    const assertSame = async () => {
      assertWanted();
      await context.assertCurrent();
    };
    await assertSame();
    try {
      await terminal.attach();
    } catch (error) {
      if (!(error instanceof TerminalAttachHttpError && error.isTemporary)) throw error;
      await assertSame();
      terminal.reconnect();
    }
    return terminal.tab;
  }

  async write(id: string, text: string): Promise<void> {
    // Nothing is waited for before the text is on its way: keys arrive in their order.
    const terminal = this.#usable(id);
    if (text === '' || Buffer.byteLength(text) > INPUT_BYTES_MAX) {
      throw new VerdalError('invalid-remote-terminal-input');
    }
    const { line } = terminal;
    if (!line) throw new VerdalError('remote-terminal-disconnected-input-not-sent');
    await line.send(text);
  }

  async resize(id: string, cols: number, rows: number): Promise<void> {
    assertSize(cols, rows);
    const { stored } = this.#usable(id);
    const { client, binding } = await this.#contextOf(stored.chatId);
    const place = { ptyID: stored.ptyId, directory: binding.directory };
    const call = client.v2.pty.update({ ...place, size: { cols, rows } });
    await answered(call, 'remote-terminal-resize-failed');
  }

  /** Ends the shell; the terminal stays until the server has said so. */
  async close(id: string): Promise<void> {
    const terminal = this.#known(id);
    const { stored } = terminal;
    if (!stored.exited) {
      if (!this.#isRetired(this.#options.authority.binding(stored.chatId))) {
        await this.#end(stored);
        if (this.#isClosed) return;
      }
      this.#options.emit({ type: 'exit', id, code: null });
    }
    this.#forget(terminal);
    this.#save();
  }

  /** The chat is about to go. Its shells end with it, as far as their server can be reached. */
  async closeForChat(chatId: string): Promise<void> {
    this.#epochs.advance(chatId);
    const scope = this.#scopeOf(chatId);
    await Promise.all(
      this.#of(chatId).map(async terminal => {
        const { stored } = terminal;
        if (scope && belongsTo(stored, scope) && !stored.exited) {
          await this.close(stored.id).catch(() => {});
        }
        this.#forget(terminal);
      }),
    );
    if (!this.#isClosed) this.#save();
  }

  /** The server is being removed here. */
  forgetConnection(connectionId: string): void {
    const isOn = (chatId: string) =>
      (this.#scopeOf(chatId)?.connectionId ?? connectionId) === connectionId;
    for (const chatId of this.#opening) if (isOn(chatId)) this.#epochs.advance(chatId);
    for (const terminal of this.#terminals.values()) {
      if (isOn(terminal.stored.chatId)) this.#forget(terminal);
    }
    this.#save();
  }

  /** The application ends; the shells on the servers go on. */
  detachAll(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#epochs.close();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    for (const terminal of this.#terminals.values()) terminal.dispose();
    this.#save();
  }

  async #create(context: TerminalContext, assertWanted: () => void): Promise<StoredTerminal> {
    const { client, binding } = context;
    const { chatId, directory, generation, environmentId } = binding;
    const reply = await replyTo(client.v2.pty.create({ directory, cwd: directory }));
    assertWanted();
    await context.assertCurrent().catch(cause => {
      // The shell may be there, where nobody looks any more.
      throw new VerdalError('remote-terminal-create-outcome-unknown', undefined, { cause });
    });
    if (reply.error !== undefined) {
      throw new VerdalError('remote-terminal-create-failed', undefined, { cause: reply.error });
    }
    const { id: ptyId, cwd } = createdSchema.parse(reply.data);
    if (cwd !== directory) throw new VerdalError('remote-terminal-directory-mismatch');
    const id = `rpty_${randomBytes(12).toString('hex')}`;
    return { id, chatId, ptyId, generation, environmentId, cursor: 0, exited: false };
  }

  async #end({ chatId, ptyId }: StoredTerminal): Promise<void> {
    const { client, binding } = await this.#contextOf(chatId);
    const place = { ptyID: ptyId, directory: binding.directory };
    const reply = await replyTo(client.v2.pty.remove(place));
    if (reply.error === undefined || isMissing(reply)) return;
    throw new VerdalError('remote-terminal-close-not-confirmed');
  }

  #assertRoom(chatId: string): void {
    const live = this.#of(chatId).length + this.#opening.filter(id => id === chatId).length;
    const all = this.#terminals.size + this.#opening.length;
    if (all < TERMINALS_MAX && live < TERMINALS_PER_CHAT) return;
    throw new VerdalError('remote-terminal-limit');
  }

  #add(stored: StoredTerminal): RemoteTerminal {
    const terminal = new RemoteTerminal(stored, {
      context: async ({ id, chatId }) => {
        this.#usable(id);
        return this.#contextOf(chatId);
      },
      isReachable: ({ id }) => {
        try {
          return Boolean(this.#usable(id));
        } catch {
          return false;
        }
      },
      emit: event => this.#options.emit(event),
      changed: soon => {
        if (!soon) this.#save();
        else this.#saving ??= setTimeout(() => this.#save(), SAVE_MS).unref();
      },
    });
    this.#terminals.set(stored.id, terminal);
    return terminal;
  }

  #assertOpen(): void {
    if (this.#isClosed) throw new VerdalError('remote-terminal-client-closed');
  }

  #known(id: string): RemoteTerminal {
    this.#assertOpen();
    const terminal = this.#terminals.get(id);
    if (!terminal) throw new VerdalError('unknown-remote-terminal');
    return terminal;
  }

  /** Its chat still works where the shell is, and the server is there. */
  #usable(id: string): RemoteTerminal {
    const terminal = this.#known(id);
    const { authority, connections } = this.#options;
    const scope = authority.binding(terminal.stored.chatId);
    const isThere = connections.get(scope.connectionId).status === 'connected';
    if (isThere && belongsTo(terminal.stored, scope)) return terminal;
    throw new VerdalError('remote-terminal-scope-expired');
  }

  async #contextOf(chatId: string): Promise<TerminalContext> {
    const { authority } = this.#options;
    const { binding, client } = await authority.context(chatId);
    return {
      binding,
      client,
      assertCurrent: async () => {
        this.#assertOpen();
        const now = await authority.context(chatId).catch(() => null);
        const isSame =
          now?.client === client && remoteScopeKey(now.binding) === remoteScopeKey(binding);
        if (!isSame) throw new VerdalError('remote-terminal-scope-expired');
      },
    };
  }

  #scopeOf(chatId: string): RemoteBinding | null {
    try {
      return this.#options.authority.binding(chatId);
    } catch {
      return null;
    }
  }

  #isRetired({ connectionId, environmentId, generation }: RemoteBinding): boolean {
    const { connections } = this.#options;
    return (
      environmentId !== null && connections.scopeRetired(connectionId, environmentId, generation)
    );
  }

  #of(chatId: string): readonly RemoteTerminal[] {
    return [...this.#terminals.values()].filter(({ stored }) => stored.chatId === chatId);
  }

  #connectionsChanged(): void {
    for (const terminal of this.#terminals.values()) {
      const scope = this.#scopeOf(terminal.stored.chatId);
      const status = scope && this.#options.connections.get(scope.connectionId).status;
      if (status === 'connected') terminal.reconnect();
      else terminal.disconnected();
    }
  }

  #forgetChat(chatId: string): void {
    this.#epochs.advance(chatId);
    const terminals = this.#of(chatId);
    for (const terminal of terminals) this.#forget(terminal);
    if (terminals.length > 0) this.#save();
  }

  #forget(terminal: RemoteTerminal): void {
    this.#terminals.delete(terminal.stored.id);
    terminal.dispose();
  }

  #save(): void {
    clearTimeout(this.#saving);
    this.#saving = undefined;
    saveTerminals(
      this.#options.store,
      [...this.#terminals.values()].map(({ stored }) => stored),
    );
  }
}

function belongsTo(
  { generation, environmentId }: StoredTerminal,
  scope: Pick<RemoteBinding, 'generation' | 'environmentId'>,
): boolean {
  return generation === scope.generation && environmentId === scope.environmentId;
}

function assertSize(cols: number, rows: number): void {
  const isSize = [cols, rows].every(
    side => Number.isInteger(side) && side >= SIZE_MIN && side <= SIZE_MAX,
  );
  if (!isSize) throw new VerdalError('invalid-terminal-size');
}
