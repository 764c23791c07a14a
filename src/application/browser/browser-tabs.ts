/** The pages of the web that the user has open beside a chat, in the order of their tabs. */
import type { WebTabState } from '../../shared/web-tabs.ts';

export const BROWSER_TABS_MAX = 12;
/** The place of the agent's own tab, which isn't among the user's. */
export const AGENT_TAB = 0;

export interface BrowserTab {
  readonly id: number;
  /** Empty for a new tab. */
  readonly url: string;
  /** What it was opened with. */
  readonly asked: string;
  /** How its first page names itself: maybe otherwise than it was asked for. */
  readonly arrived: string | null;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** The number of its page; null while there is none. */
  readonly page: number | null;
  /** Why it has no page, although it has an address. */
  readonly failure?: unknown;
  /** The pane made it to have something to show, and the user has done nothing with it. */
  readonly spare?: boolean;
  /** Goes up whenever something else begins to show. */
  readonly navigation: number;
}

export interface BrowserTabs {
  readonly tabs: readonly BrowserTab[];
  readonly current: number;
  readonly nextId: number;
}

type TabChange = Partial<Omit<BrowserTab, 'id' | 'navigation'>>;

/** Where every page begins before it goes anywhere. */
const BLANK = 'about:blank';
const WITHOUT_PAGE = { page: null, loading: false, canGoBack: false, canGoForward: false } as const;

export function spareTabs(): BrowserTabs {
  return withNewTab({ tabs: [], current: AGENT_TAB, nextId: 1 }, { url: '', spare: true });
}

/** The new tab is the selected one. */
export function withNewTab(
  { tabs, nextId }: BrowserTabs,
  { url, spare = false }: Pick<BrowserTab, 'url' | 'spare'>,
): BrowserTabs {
  const tab: BrowserTab = {
    ...WITHOUT_PAGE,
    id: nextId,
    url,
    asked: url,
    arrived: null,
    title: '',
    spare,
    navigation: 0,
  };
  return { tabs: [...tabs, tab], current: nextId, nextId: nextId + 1 };
}

/** After the selected tab the last one is selected, and the agent's after all. */
export function withoutTab(open: BrowserTabs, id: number): BrowserTabs {
  const tabs = open.tabs.filter(tab => tab.id !== id);
  const current = open.current === id ? (tabs.at(-1)?.id ?? AGENT_TAB) : open.current;
  return { ...open, tabs, current };
}

export function withTabChange(open: BrowserTabs, id: number, change: TabChange): BrowserTabs {
  const tabs = open.tabs.map(tab =>
    tab.id === id ? { ...tab, ...change, navigation: navigationAfter(tab, change) } : tab,
  );
  return { ...open, tabs };
}

/** What the page says of itself. */
export function withPageState(open: BrowserTabs, id: number, state: WebTabState): BrowserTabs {
  const { url, ...others } = state;
  const tab = open.tabs.find(tab => tab.id === id);
  if (url === BLANK || !tab) return withTabChange(open, id, others);
  return withTabChange(open, id, { ...state, arrived: tab.arrived ?? url });
}

/** Whether the page of that address is still there. */
export function shows({ url, asked, arrived }: BrowserTab, wanted: string): boolean {
  return url === wanted || (asked === wanted && (arrived === null || arrived === url));
}

/** Counts that an address changed, or that a page began to load. */
export function navigationAfter(
  before: Pick<BrowserTab, 'url' | 'loading' | 'navigation'>,
  { url = before.url, loading = before.loading }: Partial<Pick<BrowserTab, 'url' | 'loading'>>,
): number {
  const isAnother = url !== before.url || (loading && !before.loading);
  return before.navigation + (isAnother ? 1 : 0);
}

/** Pages end with the pane that showed them; their tabs stay. */
export function withoutPages(open: BrowserTabs): BrowserTabs {
  return { ...open, tabs: open.tabs.map(tab => ({ ...tab, ...WITHOUT_PAGE })) };
}

export function shownTab({ tabs, current }: BrowserTabs): BrowserTab | undefined {
  return tabs.find(({ id }) => id === current) ?? tabs[0];
}
