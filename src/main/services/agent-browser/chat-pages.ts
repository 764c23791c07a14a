/** One page for each chat's agent, in a partition of its own: what one chat signs in to, no other sees. */
import type { AgentTabEvent } from '../../../domain/browser/agent-tab.ts';
import { mayGuestNavigate } from '../../../domain/browser/guest-addresses.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import type { BrowsingShell, GuestPage, GuestPartition } from '../../../shell/guest-pages.ts';
import type { RequestHandler } from '../../../shell/shell.ts';
import { PREVIEW_SCHEME } from '../previews/previews.ts';
import { AgentPage } from './agent-page.ts';
import { type BrowsingTask, routeOf } from './browser-task.ts';
import { PAGE_SCROLLBAR_STYLE } from './page-scrollbars.ts';

const PAGES_MAX = 4;
/** For an agent whose browser was closed in the middle of a call. */
export const CANCELLED = 'Browser operation cancelled';
const UNSEEN_SIZE = { width: 1280, height: 800 };

export interface ChatPagesOptions {
  readonly guestPartition: BrowsingShell['guestPartition'];
  /** Answers for the previews of this application. */
  readonly previews: RequestHandler;
  readonly emit: (event: AgentTabEvent) => void;
}

interface Storage {
  readonly partition: GuestPartition;
  /** The call that used the page last. Its settings are those of now. */
  task: BrowsingTask;
  guest?: GuestPage | undefined;
}

export class ChatPages {
  readonly #options: ChatPagesOptions;
  readonly #pages = new Map<string, AgentPage>();
  /** Also of a chat whose page the user has closed: the next one is still signed in. */
  readonly #storages = new Map<string, Storage>();
  readonly #making = new InFlight<AgentPage>();
  /** A partition that is still being cleared must not get a new page. */
  readonly #partitionWork = new SerialQueue();

  constructor(options: ChatPagesOptions) {
    this.#options = options;
  }

  get all(): readonly AgentPage[] {
    return [...this.#pages.values()];
  }

  of(chatId: string): AgentPage | undefined {
    return this.#pages.get(chatId);
  }

  /** The chat's page for one more call, made where there is none. */
  async forTask(task: BrowsingTask): Promise<AgentPage> {
    const { chatId } = task;
    task.assertCurrent();
    this.#storageFor(task).task = task;
    const page = this.of(chatId) ?? (await this.#making.run(chatId, () => this.#make(task)));
    task.assertCurrent();
    page.lastUsed = Date.now();
    return page;
  }

  /** With `wipe` the chat's next page knows nothing of this one: no cookie, no storage. */
  async close(chatId: string, { wipe }: { readonly wipe: boolean }): Promise<void> {
    const storage = this.#storages.get(chatId);
    if (!storage) return;
    const page = this.of(chatId);
    this.#pages.delete(chatId);
    if (wipe) this.#storages.delete(chatId);
    page?.tools.dispose();
    const closed = this.#partitionWork.run(chatId, async () => {
      const { guest } = storage;
      storage.guest = undefined;
      await Promise.allSettled([guest?.close()]);
      await storage.partition.close({ wipe });
    });
    if (page) this.#options.emit({ type: 'closed', chatId });
    await closed;
  }

  async closeAll(): Promise<void> {
    const chats = [...this.#storages.keys()];
    await Promise.allSettled(chats.map(chatId => this.close(chatId, { wipe: true })));
  }

  async #make(task: BrowsingTask): Promise<AgentPage> {
    const { chatId } = task;
    await this.#makeRoom(PAGES_MAX - 1);
    const page = this.#registered(chatId, await this.#openGuest(task));
    try {
      await page.bounded(page.tools.enable());
      task.assertCurrent();
    } catch (error) {
      await this.#dropDead(page);
      throw error;
    }
    await this.#makeRoom(PAGES_MAX, page);
    this.#options.emit({ type: 'updated', tab: page.tab });
    return page;
  }

  async #openGuest(task: BrowsingTask): Promise<GuestPage> {
    const { chatId } = task;
    const storage = this.#storageFor(task);
    // Whoever closes the chat's page meanwhile closes this one, once it is there.
    const assertKept = () => {
      if (this.#storages.get(chatId) !== storage) throw new Error(CANCELLED);
    };
    const guest = await this.#partitionWork.run(chatId, async () => {
      assertKept();
      storage.guest = await storage.partition.openPage({
        ...UNSEEN_SIZE,
        mayNavigate: mayGuestNavigate,
        onNewWindow: () => {},
        style: PAGE_SCROLLBAR_STYLE,
      });
      return storage.guest;
    });
    assertKept();
    return guest;
  }

  #registered(chatId: string, guest: GuestPage): AgentPage {
    const page = new AgentPage({
      chatId,
      guest,
      onDead: dead => this.#dropDead(dead),
    });
    this.#pages.set(chatId, page);
    guest.events.subscribe(({ type }) => {
      if (this.of(chatId) !== page) return;
      if (type === 'changed') this.#options.emit({ type: 'updated', tab: page.tab });
      // It has ended by itself.
      if (type === 'closed') void this.close(chatId, { wipe: true });
    });
    return page;
  }

  async #dropDead(page: AgentPage): Promise<void> {
    if (this.of(page.chatId) === page) await this.close(page.chatId, { wipe: false });
  }

  #storageFor(task: BrowsingTask): Storage {
    const { chatId } = task;
    const held = this.#storages.get(chatId);
    if (held) return held;
    const storage: Storage = {
      task,
      partition: this.#options.guestPartition({
        name: `tarn-agent-${chatId}`,
        stored: false,
        rules: { route: address => routeOf(storage.task, address) },
        schemes: { [PREVIEW_SCHEME]: this.#options.previews },
      }),
    };
    this.#storages.set(chatId, storage);
    return storage;
  }

  /** What the user looks at stays, however many there are. */
  async #makeRoom(limit: number, keep?: AgentPage): Promise<void> {
    while (this.#pages.size > limit) {
      const [oldest] = this.all
        .filter(page => page !== keep && !page.window?.state.visible)
        .toSorted((one, other) => one.lastUsed - other.lastUsed);
      if (!oldest) return;
      await this.close(oldest.chatId, { wipe: true });
    }
  }
}
