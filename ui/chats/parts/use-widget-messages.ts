/** Listens to a widget. It is the agent's code: nothing that it says is taken on trust. */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isRecord } from '../../../src/shared/unknown-values.ts';
import {
  WIDGET_PROMPT,
  WIDGET_PROMPT_MAX,
  WIDGET_SIZE,
  widgetHeight,
} from '../../../src/shared/widget-messages.ts';

const WIDGET_PROMPT_GAP_MS = 1000;

interface WidgetListeners {
  onHeight(pixels: number): void;
  onPrompt(text: string): void;
}

export function useWidgetMessages(
  frame: RefObject<HTMLIFrameElement | null>,
  listeners: WidgetListeners,
): void {
  const onHeight = useEffectEvent(listeners.onHeight);
  const onPrompt = useEffectEvent(listeners.onPrompt);

  useEffect(() => {
    let heardAt = Number.NEGATIVE_INFINITY;
    const hear = ({ source, data }: MessageEvent<unknown>) => {
      if (!source || source !== frame.current?.contentWindow || !isRecord(data)) return;
      if (data.type === WIDGET_SIZE) {
        const height = widgetHeight(data.height);
        if (height !== null) onHeight(height);
        return;
      }
      if (!isBeingUsed(frame.current) || performance.now() - heardAt < WIDGET_PROMPT_GAP_MS) return;
      heardAt = performance.now();
      if (data.type !== WIDGET_PROMPT || typeof data.text !== 'string') return;
      if (data.text.trim() !== '') onPrompt(data.text.slice(0, WIDGET_PROMPT_MAX));
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [frame]);
}

/** A key pressed in the composer activates the page too: the widget must not write along then. */
function isBeingUsed(frame: HTMLIFrameElement): boolean {
  return navigator.userActivation.isActive && document.activeElement === frame;
}
