/** The inbox: what the agents of all chats want to know, one question after the other. */
import { type RefObject, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { decisionLabel } from '../../../src/application/decisions/decision-texts.ts';
import {
  currentDecision,
  isThinking,
  pendingDecisions,
} from '../../../src/application/decisions/inbox-order.ts';
import { decisionStats } from '../../../src/domain/decisions/decision-stats.ts';
import type { Decision } from '../../../src/domain/decisions/decisions.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { usePeerViews } from '../../computers/use-peer-views.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { EmptyState } from '../../kit/empty-state.tsx';
import { takesFocus } from '../../kit/overlays/focusables.ts';
import { isOverlayOpen } from '../../kit/overlays/overlay-stack.ts';
import { useAnswerGuard } from '../cards/use-answer-guard.ts';
import { AgentDecisions } from './agent-decisions.tsx';
import { DecisionCard } from './decision-card.tsx';
import { HeldDecisionBanner } from './held-decision-banner.tsx';
import { PeerDecisions } from './peer-decisions.tsx';
import { useDigitKeys } from './use-digit-keys.ts';
import { DecisionWaitLine, DecisionWeekChart } from './wait-statistics.tsx';
import './decisions-page.css';

const CLOCK_MS = 20_000;

const FIRST_ANSWER = '.question-option, .question-own input';

export default function DecisionsPage() {
  const t = useT();
  const now = useNow(CLOCK_MS);
  const { open, records } = useStore(state => state.decisions);
  const decisionsHeld = useStore(state => state.decisionsHeld);
  const pending = useMemo(
    () => pendingDecisions({ decisions: { open, records }, decisionsHeld }),
    [open, records, decisionsHeld],
  );
  const stats = useMemo(() => decisionStats(records, open, now), [records, open, now]);
  const computers = usePeerViews();
  const isAwaitedElsewhere = computers.some(({ decisions }) => decisions.length > 0);
  const [showsStats, setShowsStats] = useState(false);
  const { current, choose } = useCurrentDecision(pending);
  const region = useRef<HTMLElement>(null);
  const key = current && shownKey(current);
  const { guarded, begin, swallow } = useAnswerGuard();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each decision is guarded anew
  useLayoutEffect(begin, [key]);
  useDigitKeys(region, swallow);
  useDecisionFocus(region, current, key);
  useDestination(pending, region, choose);

  return (
    <div className="decisions-page">
      <div className="decisions-column">
        <header className="decisions-head">
          <div>
            <h1>{t('decisions.title')}</h1>
            <DecisionWaitLine stats={stats} />
          </div>
          <Button
            variant="ghost"
            icon="chart"
            aria-expanded={showsStats}
            onClick={() => setShowsStats(!showsStats)}
          >
            {t(showsStats ? 'decisions.statsHide' : 'decisions.stats')}
          </Button>
        </header>
        {showsStats && <DecisionWeekChart stats={stats} />}
        {/* Before the next question also for the keyboard: it can be taken back only for a moment. */}
        <HeldDecisionBanner onUndo={choose} />
        {current ? (
          <>
            <div className="decisions-left">
              <span>{t('decisions.left', { count: pending.length })}</span>
              <DecisionDots pending={pending} current={current} onChoose={choose} />
            </div>
            <section
              ref={region}
              className="decisions-current"
              aria-label={decisionLabel(t, current)}
              tabIndex={-1}
            >
              <DecisionCard
                key={current.id}
                decision={current}
                now={now}
                waiting={guarded}
                swallow={swallow}
              />
            </section>
          </>
        ) : (
          !isAwaitedElsewhere && (
            <EmptyState
              icon="check"
              iconSize={24}
              title={t('decisions.done')}
              hint={t('decisions.doneHint')}
            />
          )
        )}
        <PeerDecisions computers={computers} now={now} />
        <AgentDecisions records={records} now={now} folded={current !== null} />
      </div>
    </div>
  );
}

interface DotsProps {
  readonly pending: readonly Decision[];
  readonly current: Decision;
  readonly onChoose: (id: string) => void;
}

function DecisionDots({ pending, current, onChoose }: DotsProps) {
  const t = useT();
  return (
    <div className="decisions-dots">
      {pending.map(decision => {
        const label = t('decisions.jump', { title: decisionLabel(t, decision) });
        return (
          <button
            key={decision.id}
            type="button"
            className={classNames('decisions-dot', isThinking(decision) && 'is-thinking')}
            aria-current={decision.id === current.id || undefined}
            aria-label={label}
            title={label}
            onClick={() => onChoose(decision.id)}
          />
        );
      })}
    </div>
  );
}

function useCurrentDecision(pending: readonly Decision[]) {
  const [chosen, choose] = useState<string | null>(null);
  const [shown, setShown] = useState<string | null>(null);
  const current = currentDecision(pending, { chosen, shown });
  const id = current?.id ?? null;
  if (id !== shown) setShown(id);
  return { current, choose };
}

/** A question that asks something else now is another one. */
function shownKey({ id, part }: Decision): string {
  return JSON.stringify([id, part.type === 'question' && part.questions]);
}

/** Leads the keyboard from answer to answer, but takes it from nothing outside of the page. */
function useDecisionFocus(
  region: RefObject<HTMLElement | null>,
  current: Decision | null,
  key: string | null,
): void {
  const isOpening = useRef(true);
  const isOutside = current?.kind === 'permission' && current.part.outsideSandbox;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another decision moves the focus
  useLayoutEffect(() => {
    const { activeElement } = document;
    // What held it has gone with the answer before.
    const isFree = isOpening.current || activeElement === document.body;
    const element = region.current;
    isOpening.current = false;
    if (!element || isEditableTarget(activeElement) || isOverlayOpen()) return;
    const isHere = element.parentElement?.contains(activeElement);
    const answer = element.querySelector<HTMLElement>(FIRST_ANSWER);
    if (!isOutside && (isFree || isHere) && takesFocus(answer)) return;
    // From here Tab leads to the answers, and no single key gives one.
    if (isFree) takesFocus(element);
  }, [key]);
}

/** Shows the decision that the user has found elsewhere. */
function useDestination(
  pending: readonly Decision[],
  region: RefObject<HTMLElement | null>,
  choose: (id: string) => void,
): void {
  const app = useApp();
  const destination = useStore(({ ui }) => ui.destination);
  const isPending = pending.some(({ id }) => id === destination);
  const show = useCallback(
    (id: string) => {
      choose(id);
      takesFocus(region.current);
      region.current?.scrollIntoView({ block: 'nearest' });
    },
    [choose, region],
  );
  useLayoutEffect(() => {
    if (destination === null) return;
    if (isPending) show(destination);
    app.destinationShown(destination);
  }, [app, destination, isPending, show]);
}
