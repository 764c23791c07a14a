/**
 * The pages that the window shows in place of a task. A new page is one entry here: the main layout
 * draws it while `ui.view` names it, and its `row`, if it has one, leads there from the sidebar.
 */
import { type ComponentType, lazy } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';
import type { AppView } from '../../src/application/app/ui-state.ts';
import { pendingDecisions } from '../../src/application/decisions/inbox-order.ts';
import type { Capabilities } from '../../src/application/ports/capabilities.ts';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { useHomeStore } from '../app/app-context.tsx';
import { RecordingMark } from '../calls/recording-mark.tsx';
import { usePeerViews } from '../computers/use-peer-views.ts';
import type { IconName } from '../kit/icon-paths.ts';

export interface View {
  /** Reads what it needs from the store. Give it as `lazy(() => import(…))`: most are seldom shown. */
  readonly Page: ComponentType;
  readonly row?: ViewRow;
}

export interface ViewRow {
  readonly label: TextKey;
  readonly icon: IconName;
  /** A hook that tells how many things wait on the page. */
  readonly useCount?: () => number;
  /** They wait for the user: the count stands out, and the collapsed sidebar tells it too. */
  readonly urgent?: boolean;
  /** What goes on there; the collapsed sidebar has it `compact`. */
  readonly Activity?: ComponentType<{ readonly compact: boolean }>;
  /** For a page that some windows can't have. */
  readonly isOffered?: (capabilities: Capabilities) => boolean;
  /** In place of showing the page and nothing else. */
  readonly open?: (app: AppCore) => void;
}

/** Their rows stand in this order. */
export const VIEWS: { readonly [Name in AppView]?: View } = {
  chats: {
    Page: lazy(() => import('../chats/table/all-chats-page.tsx')),
    row: { label: 'nav.allChats', icon: 'list' },
  },
  decisions: {
    Page: lazy(() => import('../decisions/inbox/decisions-page.tsx')),
    row: { label: 'nav.decisions', icon: 'split', useCount: usePendingDecisions, urgent: true },
  },
  scheduled: {
    Page: lazy(() => import('../schedules/scheduled-page.tsx')),
    row: { label: 'nav.scheduled', icon: 'clock', useCount: useEnabledTasks },
  },
  transcription: {
    Page: lazy(() => import('../calls/calls-page.tsx')),
    row: {
      label: 'nav.transcription',
      icon: 'wave',
      Activity: RecordingMark,
      isOffered: ({ transcription }) => transcription !== null,
      open: app => app.showTranscription(),
    },
  },
  peer: { Page: lazy(() => import('../computers/chat/peer-page.tsx')) },
  project: { Page: lazy(() => import('../projects/home/project-page.tsx')) },
};

function useEnabledTasks(): number {
  return useHomeStore(state => state.scheduledTasks.filter(({ enabled }) => enabled).length);
}

/** Of all computers: the page shows them together. */
function usePendingDecisions(): number {
  const own = useHomeStore(state => pendingDecisions(state).length);
  return usePeerViews().reduce((sum, { decisions }) => sum + decisions.length, own);
}
