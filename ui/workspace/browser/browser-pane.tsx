/** The pages of the web beside a task: the one that its agent browses with, and the user's own. */
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { ChatBrowser } from '../../../src/application/browser/chat-browser.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import type { PaneProps } from '../pane-props.ts';
import { AgentTabPlaceholder } from './agent-tab-placeholder.tsx';
import { useAnnotateShortcut } from './annotator/annotate-shortcut.ts';
import { annotationPageOf } from './annotator/annotator-page.ts';
import { PageAnnotator } from './annotator/page-annotator.tsx';
import { BrowserTabStrip } from './browser-tab-strip.tsx';
import { RemoteBrowserPane } from './remote/remote-browser-pane.tsx';
import { useAnnotation } from './use-annotation.ts';
import { WebTabView } from './web-tab-view.tsx';
import './browser-pane.css';

export default function BrowserPane({ active }: PaneProps) {
  const chatId = useStore(state => state.activeChatId);
  const { remote } = useActiveTaskPlace();
  if (remote && chatId) return <RemoteBrowserPane key={chatId} chatId={chatId} active={active} />;
  return <LocalBrowserPane key={chatId} chatId={chatId} active={active} />;
}

interface LocalBrowserPaneProps extends PaneProps {
  readonly chatId: string | null;
}

function LocalBrowserPane({ chatId, active }: LocalBrowserPaneProps) {
  const app = useApp();
  const { controlled } = useCapabilities();
  const [browser] = useState(() => new ChatBrowser(app, chatId));
  const { agent, isAgentShown, shown } = useSyncExternalStore(browser.subscribe, browser.get);
  useEffect(() => browser.start(), [browser]);

  const pane = useRef<HTMLDivElement>(null);
  const { annotation, isCurrent, isShown, start, end } = useAnnotation(browser);
  const annotate = start && (() => void start());
  useAnnotateShortcut(
    () => start !== undefined && pane.current?.checkVisibility() === true,
    () => annotate?.(),
  );
  const target = annotation?.target;
  const page = useMemo(() => target && annotationPageOf(app.ports, target), [app, target]);
  return (
    <div ref={pane} className="browser-pane">
      <BrowserTabStrip browser={browser} />
      {annotation && page && (
        <PageAnnotator
          page={page}
          frame={annotation.frame}
          active={active && isShown}
          canPick={isCurrent}
          onClose={end}
        />
      )}
      {isShown ? null : isAgentShown && agent.tab && chatId ? (
        controlled ? (
          <RemoteBrowserPane chatId={chatId} active={active} agentTab />
        ) : (
          <AgentTabPlaceholder browser={browser} tab={agent.tab} onAnnotate={annotate} />
        )
      ) : (
        shown && <WebTabView key={shown.id} browser={browser} tab={shown} onAnnotate={annotate} />
      )}
    </div>
  );
}
