import { useRef, useState } from 'react';
import { AGENT_TAB } from '../../../src/application/browser/browser-tabs.ts';
import type {
  ChatBrowser,
  ChatBrowserState,
} from '../../../src/application/browser/chat-browser.ts';
import type { AnnotationFrame, AnnotationTarget } from '../../../src/domain/browser/agent-tab.ts';
import { useApp } from '../../app/app-context.tsx';

interface ShownPage {
  readonly tab: number;
  readonly navigation: number;
}

export interface Annotation extends ShownPage {
  readonly target: AnnotationTarget;
  readonly frame: AnnotationFrame;
}

/** The page that the user marks up, as it stood when they began. */
export function useAnnotation(browser: ChatBrowser) {
  const { ports, toasts, capabilities } = useApp();
  const [annotation, setAnnotation] = useState<Annotation | null>(null);
  const isStarting = useRef(false);
  const state = browser.get();
  const isGone = annotation !== null && navigationOf(state, annotation.tab) === undefined;
  if (isGone) setAnnotation(null);
  const current = isGone ? null : annotation;
  const target = capabilities.controlled ? null : targetOf(state);

  const start = async () => {
    const page = shownPage(browser.get());
    if (!target || !page || isStarting.current) return;
    isStarting.current = true;
    const frame = await ports.agentTabs.annotationFrame(target).catch(() => null);
    isStarting.current = false;
    const now = shownPage(browser.get());
    if (now?.tab !== page.tab || now.navigation !== page.navigation) return;
    if (frame) setAnnotation({ ...page, target, frame });
    else toasts.toastKey('browser.annotate.unavailable', 'error');
  };
  return {
    annotation: current,
    /** Whether the page still shows what the picture of it shows. */
    isCurrent: current !== null && navigationOf(state, current.tab) === current.navigation,
    isShown: current !== null && shownPage(state)?.tab === current.tab,
    start: current === null && target !== null ? start : undefined,
    end: () => setAnnotation(null),
  };
}

function shownPage(state: ChatBrowserState): ShownPage | undefined {
  const tab = state.isAgentShown ? AGENT_TAB : state.shown?.id;
  const navigation = tab === undefined ? undefined : navigationOf(state, tab);
  return tab === undefined || navigation === undefined ? undefined : { tab, navigation };
}

/** Undefined for a tab that has gone. */
function navigationOf({ open, agent }: ChatBrowserState, tab: number): number | undefined {
  if (tab === AGENT_TAB) return agent.tab ? agent.navigation : undefined;
  return open.tabs.find(({ id }) => id === tab)?.navigation;
}

function targetOf({ isAgentShown, agent, shown }: ChatBrowserState): AnnotationTarget | null {
  if (isAgentShown) {
    return agent.tab && !agent.tab.loading ? { kind: 'agent', chatId: agent.tab.chatId } : null;
  }
  if (!shown || shown.page === null || shown.loading) return null;
  return { kind: 'tab', contentsId: shown.page };
}
