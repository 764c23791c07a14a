/** The page round a widget of the agent's. */
import { WIDGET_PROMPT, WIDGET_PROMPT_MAX, WIDGET_SIZE } from '../../../shared/widget-messages.ts';
import { WIDGET_BASE_STYLE } from './widget-theme.ts';

/**
 * A convenience and no guard: the widget can post what it likes, and the chat checks it again.
 * Links stay still, since the browser would put its error page in the widget's place.
 */
const WIDGET_BRIDGE = `<script>(() => {
  window.sendPrompt = text => {
    if (!navigator.userActivation?.isActive) return;
    parent.postMessage({ type: '${WIDGET_PROMPT}', text: String(text).slice(0, ${WIDGET_PROMPT_MAX}) }, '*');
  };
  addEventListener('click', event => {
    if (event.target.closest?.('a[href]:not([href^="#"])')) event.preventDefault();
  }, true);
  let reported = -1;
  const measure = () => {
    const height = Math.ceil(document.documentElement.getBoundingClientRect().height);
    if (height === reported) return;
    reported = height;
    parent.postMessage({ type: '${WIDGET_SIZE}', height }, '*');
  };
  new ResizeObserver(measure).observe(document.documentElement);
  addEventListener('load', measure);
})()</script>`;

export function widgetDocument(html: string): Buffer<ArrayBuffer> {
  return Buffer.from(
    `<!doctype html><meta charset="utf-8">${WIDGET_BASE_STYLE}${WIDGET_BRIDGE}${html}`,
  );
}
