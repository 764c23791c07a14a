import { type RefObject, useEffect, useState } from 'react';

const STEP_SIGNS = 2;
const STEP_MS = 28;
const REST_MS = 3200;

/** Types a text again and again, but only while somebody may be looking and likes motion. */
export function useTypedText(text: string, box: RefObject<Element | null>) {
  const [shown, setShown] = useState({ typed: '', typing: false });

  useEffect(() => {
    const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
    let length = 0;
    let onScreen = false;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const goOn = () => {
      clearTimeout(timer);
      const moves = onScreen && !document.hidden && !reducedMotion.matches;
      if (reducedMotion.matches) length = text.length;
      if (moves) {
        length = Math.min(length + STEP_SIGNS, text.length);
        timer = length < text.length ? setTimeout(goOn, STEP_MS) : setTimeout(restart, REST_MS);
      }
      setShown({ typed: text.slice(0, length), typing: moves && length < text.length });
    };
    const restart = () => {
      length = 0;
      goOn();
    };

    const observer = new IntersectionObserver(entries => {
      onScreen = entries.at(-1)?.isIntersecting ?? false;
      goOn();
    });
    if (box.current) observer.observe(box.current);
    document.addEventListener('visibilitychange', goOn);
    reducedMotion.addEventListener('change', goOn);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
      document.removeEventListener('visibilitychange', goOn);
      reducedMotion.removeEventListener('change', goOn);
    };
  }, [text, box]);

  return shown;
}
