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
    // The last steps of a smooth scroll upwards are no return, nor is the echo of our own scrolling.
    const returned =
      scrollTop > lastTop ? toEnd < FOLLOW_ZONE_PX : scrollTop < lastTop && toEnd < 1;
    if (returned) follower.following = true;
    else if (scrollTop < lastTop - 1 && toEnd > 1) follower.following = false;
    lastTop = scrollTop;
  };
  scroller.addEventListener('wheel', onWheel, options);
  scroller.addEventListener('keydown', onKey, options);
  scroller.addEventListener('scroll', onScroll, options);
  return follower;
}
