/** The details of one thing that runs, in place of the boxes. They keep the end of what grows in view. */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { ActivityStatus } from '../../src/application/activity/shell-tasks.ts';
import { durationText } from '../../src/application/texts/formats.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { followScroll, type ScrollFollower } from '../chats/follow-scroll.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { takesFocus } from '../kit/overlays/focusables.ts';
import './detail-frame.css';

interface DetailFrameProps {
  readonly icon: ReactNode;
  readonly title: string;
  readonly titleHint?: string;
  /** Under the title, in one line. */
  readonly note: string;
  readonly noteHint?: string;
  readonly actions?: ReactNode;
  /** Gives the body a name of its own. */
  readonly label?: string;
  readonly children: ReactNode;
}

export function DetailFrame(props: DetailFrameProps) {
  const { icon, title, titleHint = title, note, noteHint, actions, label, children } = props;
  const t = useT();
  const { chats } = useApp();
  const body = useFollowScroll();
  const close = useRef<HTMLButtonElement>(null);
  // The row that opened this has gone, and the focus with it.
  useLayoutEffect(() => {
    if (document.activeElement === document.body) takesFocus(close.current);
  }, []);
  return (
    <div className="detail-frame">
      <header className="detail-frame-head">
        <span className="side-row-icon">{icon}</span>
        <div className="detail-frame-words">
          <strong title={titleHint}>{title}</strong>
          <span title={noteHint}>{note}</span>
        </div>
        {actions}
        <IconButton
          ref={close}
          data-autofocus
          icon="x"
          size="xs"
          label={t('common.close')}
          onClick={() => chats.openActivity(null)}
        />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and the keyboard has to reach it */}
      <section ref={body} className="detail-frame-body" aria-label={label ?? title} tabIndex={0}>
        <div className="detail-frame-content">{children}</div>
      </section>
    </div>
  );
}

/** "Running · 1m 5s". */
export function useStatusLine(status: ActivityStatus, elapsed: number | null): string {
  const t = useT();
  const word = t(`activity.status.${status}`);
  return elapsed === null ? word : `${word} · ${durationText(t, elapsed)}`;
}

function useFollowScroll() {
  const scroller = useRef<HTMLElement>(null);
  const follower = useRef<ScrollFollower>(null);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const own = followScroll(element);
    follower.current = own;
    own.stick();
    const sizes = new ResizeObserver(() => own.stick());
    for (const box of [element, ...element.children]) sizes.observe(box);
    return () => {
      sizes.disconnect();
      own.dispose();
    };
  }, []);
  return scroller;
}
