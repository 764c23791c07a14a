/** Leads from a search result to the setting that it names, once its page has drawn it. */
import { takesFocus } from '../../kit/overlays/focusables.ts';
import { normalized } from './query.ts';
import type { SearchResult } from './settings-search.ts';

export const HIGHLIGHT_MS = 1500;

const NAMING =
  'label, .field-label, .setting-label, .perm-name, .switch-label, button, dt, h3, h4, [aria-label], [data-settings-search-target]';
const CONTROL = 'button, input, select, textarea, a[href], [tabindex]';

export interface FoundSetting {
  readonly result: SearchResult;
  /** What had the focus when the result was opened. */
  readonly opener: Element | null;
}

interface SectionPlace {
  readonly heading: HTMLElement;
  readonly body: HTMLElement;
}

/** Answers how to stop: the setting is then no longer waited for or highlighted. */
export function leadToSetting(found: FoundSetting, place: SectionPlace): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let target: Element | undefined;
  const watch = new MutationObserver(() => show());
  const show = () => {
    target = findTarget(found.result, place);
    if (!target) return;
    watch.disconnect();
    target.scrollIntoView({ block: 'center' });
    target.classList.add('settings-search-target');
    timer = setTimeout(unmark, HIGHLIGHT_MS);
    if (isLeftAt(found.opener)) focusControl(target, place);
  };
  const unmark = () => target?.classList.remove('settings-search-target');

  watch.observe(place.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['data-settings-search-target'],
  });
  show();
  return () => {
    watch.disconnect();
    clearTimeout(timer);
    unmark();
  };
}

function findTarget(
  { label, target }: SearchResult,
  { heading, body }: SectionPlace,
): Element | undefined {
  const shown = [...body.querySelectorAll<HTMLElement>(NAMING)].filter(
    element => element.getClientRects().length > 0,
  );
  if (target) return shown.find(element => element.dataset.settingsSearchTarget === target);
  const wanted = normalized(label);
  const textOf = (element: Element) => normalized(element.textContent ?? '');
  if (textOf(heading) === wanted) return heading;
  return (
    shown.find(element => textOf(element) === wanted) ??
    shown.find(element => normalized(element.ariaLabel ?? '') === wanted) ??
    shown
      .filter(element => textOf(element).includes(wanted))
      .sort((a, b) => textOf(a).length - textOf(b).length)[0]
  );
}

/** The user hasn't gone on to something else meanwhile. */
function isLeftAt(opener: Element | null): boolean {
  const { activeElement, body } = document;
  return activeElement === opener || (activeElement === body && !opener?.isConnected);
}

function focusControl(target: Element, { heading, body }: SectionPlace): void {
  const around = target.closest<HTMLElement>(CONTROL);
  const control =
    target.closest('label')?.control ??
    (around && body.contains(around) ? around : null) ??
    target.closest('.setting-row')?.querySelector<HTMLElement>(CONTROL);
  if (!takesFocus(control)) takesFocus(heading);
}
