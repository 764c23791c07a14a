/** All that a widget can tell the chat in which it stands. */
export const WIDGET_SIZE = 'tarn-widget-size';
export const WIDGET_PROMPT = 'tarn-widget-prompt';

/** Characters of one prompt. */
export const WIDGET_PROMPT_MAX = 2000;

const HEIGHT_MIN = 24;
const HEIGHT_MAX = 1600;

/** The pixels that a widget gets for the height it reports; null for what is no height. */
export function widgetHeight(reported: unknown): number | null {
  if (typeof reported !== 'number' || !Number.isFinite(reported) || reported < 0) return null;
  return Math.min(Math.max(Math.ceil(reported), HEIGHT_MIN), HEIGHT_MAX);
}
