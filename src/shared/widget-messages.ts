/** All that a widget can tell the chat in which it stands. */
export const WIDGET_SIZE = 'tarn-widget-size';
export const WIDGET_PROMPT = 'tarn-widget-prompt';

/** Characters of one prompt. */
export const WIDGET_PROMPT_MAX = 2000;
