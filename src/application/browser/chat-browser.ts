/**
 * What the browser pane shows for one chat: the agent's tab, and the user's own with their pages. The
 * pages live as long as the pane; the tabs are found again when the user comes back to the chat.
 */
import type { AgentTabAction } from '../../domain/browser/agent-tab.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { WebTabAction } from '../../shared/web-tabs.ts';
import type { AppCore } from '../app/app-core.ts';
import { draftKeyOf } from '../chats/draft-store.ts';
import { normalizeAddress } from './address-bar.ts';
import {
  AGENT_TAB,
  BROWSER_TABS_MAX,
  type BrowserTab,
  type BrowserTabs,
  shownTab,
  shows,
  withNewTab,
  withoutTab,
  withPageState,
  withTabChange,
} from './browser-tabs.ts';
import {
  type AgentTab,
  followAgentTab,
  NO_AGENT_TAB,
  UNKNOWN_AGENT_TAB,
} from './follow-agent-tab.ts';
import { openWebPage } from './open-web-page.ts';
import { isLocalPageUrl, isSamePage } from './page-addresses.ts';

type ChatBrowserDeps = Pick<
  AppCore,
  'store' | 'patchUi' | 'ports' | 'toasts' | 'capabilities' | 'webTabs' | 'browserTabs'
>;

export interface ChatBrowserState {
  readonly open: BrowserTabs;
  readonly agent: AgentTab;
  readonly isAgentShown: boolean;
  /** The user's tab that is shown, or would be in place of the agent's. */
  readonly shown: BrowserTab | undefined;
}

export class ChatBrowser {
  readonly #deps: ChatBrowserDeps;
  readonly #chatId: string | null;
  readonly #changes = new Emitter<void>();
  /** By their tabs: what closes them. */
  readonly #pages = new Map<number, () => void>();
  #state: ChatBrowserState;

  constructor(deps: ChatBrowserDeps, chatId: string | null) {
    this.#deps = deps;
    this.#chatId = chatId;
    const hasAgent = chatId !== null && deps.capabilities.localPlace;
    const open = deps.browserTabs.read(draftKeyOf(chatId));
    this.#state = stateOf(open, hasAgent ? UNKNOWN_AGENT_TAB : NO_AGENT_TAB);
  }

  get = (): ChatBrowserState => this.#state;

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** Opens the pages. Gives the function that closes them. */
  start(): () => void {
    const { ports, store } = this.#deps;
    const { open, agent } = this.#state;
    for (const tab of open.tabs) if (tab.url !== '') this.#openPage(tab.id, tab.url);
    const stops = [
      ports.browserLinks.subscribe(url => this.addTab(url)),
      store.subscribe(() => this.#takeRequest()),
      ...(this.#chatId === null || agent === NO_AGENT_TAB
        ? []
        : [followAgentTab(ports.agentTabs, this.#chatId, next => this.#agentIs(next))]),
    ];
    this.#takeRequest();
    return () => {
      for (const stop of stops) stop();
      for (const close of this.#pages.values()) close();
      this.#pages.clear();
    };
  }

  select(id: number): void {
    this.#be({ ...this.#state.open, current: id });
  }

  /** Without an address it is for the user to enter one. */
  addTab(url = ''): void {
    const { open } = this.#state;
    const others = url === '' ? open.tabs : open.tabs.filter(tab => !tab.spare);
    if (others.length >= BROWSER_TABS_MAX) {
      this.#deps.toasts.toastKey('browser.tabLimit', 'error');
      return;
    }
    this.#be(withNewTab({ ...open, tabs: others }, { url }));
    if (url !== '') this.#openPage(open.nextId, url);
  }

  closeTab(id: number): void {
    this.#closePage(id);
    this.#be(withoutTab(this.#state.open, id));
    this.#fill();
  }

  /** The user has begun to fill it in: it doesn't go by itself any more. */
  claim({ id, spare }: BrowserTab): void {
    if (spare) this.#change(id, { spare: false });
  }

  /** Goes where the words of the address bar lead; answers whether they lead anywhere. */
  enter(text: string): boolean {
    const url = normalizeAddress(text);
    const { shown } = this.#state;
    if (url === null || !shown || this.#isElsewhere(url)) return false;
    this.#change(shown.id, { url, asked: url, arrived: null, spare: false });
    if (shown.page === null) this.#openPage(shown.id, url);
    else this.#act(shown.page, { kind: 'navigate', url });
    return true;
  }

  act(tab: BrowserTab, kind: 'back' | 'forward' | 'reload' | 'stop'): void {
    if (tab.page !== null) this.#act(tab.page, { kind });
    // One that opens will be new anyway.
    else if (kind === 'reload' && tab.url !== '' && !tab.loading) this.#openPage(tab.id, tab.url);
  }

  async actOnAgentTab(action: AgentTabAction): Promise<void> {
    const { ports, toasts } = this.#deps;
    if (this.#chatId === null) return;
    await toasts.guarded(ports.agentTabs.go(this.#chatId, action), undefined);
  }

  closeAgentTab(): void {
    if (this.#chatId === null) return;
    // It may have gone already.
    this.#deps.ports.agentTabs.go(this.#chatId, { kind: 'close' }).catch(() => {});
  }

  #openPage(id: number, url: string): void {
    this.#closePage(id);
    this.#change(id, { page: null, loading: true, failure: undefined });
    const close = openWebPage(this.#deps.webTabs, url, {
      opened: page => this.#change(id, { page }),
      changed: state => this.#be(withPageState(this.#state.open, id, state)),
      ended: failure => {
        this.#pages.delete(id);
        this.#change(id, { page: null, loading: false, failure });
      },
    });
    this.#pages.set(id, close);
  }

  #closePage(id: number): void {
    this.#pages.get(id)?.();
    this.#pages.delete(id);
  }

  #act(page: number, action: WebTabAction): void {
    const { webTabs, toasts } = this.#deps;
    void toasts.guarded(webTabs.act(page, action), undefined);
  }

  /** While another computer is shown, its local pages are to be seen in the tab of its agent only. */
  #isElsewhere(url: string): boolean {
    const { capabilities, toasts } = this.#deps;
    if (!capabilities.controlled || !isLocalPageUrl(url)) return false;
    toasts.toastKey('browser.agent.elsewhere', 'info', { computer: capabilities.controlled.name });
    return true;
  }

  #agentIs(agent: AgentTab): void {
    const { open, agent: before } = this.#state;
    const hasCome = agent.tab !== null && before.tab === null;
    const isSpare = open.tabs.length === 1 && open.tabs[0]?.spare;
    this.#be(hasCome && isSpare ? { ...open, tabs: [], current: AGENT_TAB } : open, agent);
    this.#fill();
    this.#takeRequest();
  }

  /** There is always something to see. */
  #fill(): void {
    const { open, agent } = this.#state;
    if (open.tabs.length > 0 || agent.tab || !agent.loaded) return;
    this.#be(withNewTab(open, { url: '', spare: true }));
  }

  #takeRequest(): void {
    const request = this.#deps.store.get().ui.browserRequest;
    if (request?.chatId !== this.#chatId || !this.#state.agent.loaded) return;
    this.#deps.patchUi({ browserRequest: null });
    this.#show(request.url);
  }

  #show(url: string): void {
    const { open, agent } = this.#state;
    const isOfAgent = agent.tab !== null && isSamePage(agent.tab.url, url);
    const isElsewhere = this.#deps.capabilities.controlled !== undefined && isLocalPageUrl(url);
    const tab = open.tabs.find(tab => shows(tab, url));
    if (agent.tab !== null && (isOfAgent || isElsewhere)) {
      this.select(AGENT_TAB);
    } else if (this.#isElsewhere(url)) {
      // The user was told where it is.
    } else if (tab) {
      this.select(tab.id);
      this.act(tab, 'reload');
    } else {
      this.addTab(url);
    }
  }

  #change(id: number, change: Parameters<typeof withTabChange>[2]): void {
    this.#be(withTabChange(this.#state.open, id, change));
  }

  #be(open: BrowserTabs, agent = this.#state.agent): void {
    this.#state = stateOf(open, agent);
    this.#deps.browserTabs.remember(draftKeyOf(this.#chatId), open);
    this.#changes.emit();
  }
}

function stateOf(open: BrowserTabs, agent: AgentTab): ChatBrowserState {
  const isAgentShown = open.current === AGENT_TAB && agent.tab !== null;
  return { open, agent, isAgentShown, shown: shownTab(open) };
}
