interface VisibleIntervalOptions {
  readonly pauseHidden?: boolean;
  readonly page?: Document;
}

/** Repeats while the page can be seen. What was due meanwhile runs once when it is shown again. */
export function setVisibleInterval(
  tick: () => void,
  periodMs: number,
  { pauseHidden = true, page = document }: VisibleIntervalOptions = {},
): () => void {
  let isDue = false;
  const timer = setInterval(() => {
    if (pauseHidden && page.visibilityState === 'hidden') isDue = true;
    else tick();
  }, periodMs);
  const onVisibilityChange = () => {
    if (!isDue || page.visibilityState === 'hidden') return;
    isDue = false;
    tick();
  };
  page.addEventListener('visibilitychange', onVisibilityChange);
  return () => {
    clearInterval(timer);
    page.removeEventListener('visibilitychange', onVisibilityChange);
  };
}
