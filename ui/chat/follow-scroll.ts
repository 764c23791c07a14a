/** Keeps the end of something that grows in view, until the user scrolls away from it. */
import { isEditableTarget } from '../kit/editable-target.ts';

const FOLLOW_ZONE_PX = 48;
const UPWARD_KEYS = ['ArrowUp', 'PageUp', 'Home'];

export interface ScrollFollower {
  following: boolean;
  /** Scrolls to the end while following. */
  stick(): void;
  dispose(): void;
}

export function followScroll(scroller: HTMLElement): ScrollFollower {
  const listening = new AbortController();
  const options = { passive: true, signal: listening.signal };
  let lastTop = scroller.scrollTop;
  const follower: ScrollFollower = {
    following: true,
    stick() {
      if (!follower.following) return;
      scroller.scrollTop = scroller.scrollHeight;
      lastTop = scroller.scrollTop;
    },
    dispose: () => listening.abort(),
  };

  // The wish is known before the scrolling begins, which the next words would undo.
  const leave = () => {
    if (scroller.scrollTop > 0) follower.following = false;
  };
  const onWheel = ({ deltaY }: WheelEvent) => {
    if (deltaY < 0) leave();
  };
  const onKey = ({ key, shiftKey, target }: KeyboardEvent) => {
    if (isEditableTarget(target)) return;
    if (UPWARD_KEYS.includes(key) || (key === ' ' && shiftKey)) leave();
  };
  const onScroll = () => {
    const { scrollTop, scrollHeight, clientHeight } = scroller;
    const toEnd = scrollHeight - scrollTop - clientHeight;
    if (scrollTop < lastTop - 1 && toEnd > 1) follower.following = false;
    // The last steps of a smooth scroll upwards are too small to count, and are no return either.
    else if (toEnd <= 1 || (scrollTop > lastTop && toEnd < FOLLOW_ZONE_PX))
      follower.following = true;
    lastTop = scrollTop;
  };
  scroller.addEventListener('wheel', onWheel, options);
  scroller.addEventListener('keydown', onKey, options);
  scroller.addEventListener('scroll', onScroll, options);
  return follower;
}
