import { useEffect, useRef, useState } from 'react';
import type { TextKey } from '../../../../src/application/texts/translator.ts';
import { type ElementBox, pageElementTag } from '../../../../src/domain/browser/page-elements.ts';
import { useApp } from '../../../app/app-context.tsx';
import type { Point } from './annotation-marks.ts';
import type { AnnotatorPage } from './annotator-page.ts';

const RESULT_KEYS = {
  added: 'browser.annotate.elementAdded',
  removed: 'browser.annotate.elementRemoved',
} as const satisfies Record<string, TextKey>;

export interface ElementPicker {
  readonly picked: readonly ElementBox[];
  readonly hover: ElementBox | null;
  /** The pointer has moved there, or with null left the page. */
  follow(point: Point | null): void;
  pick(point: Point): Promise<void>;
}

/** Finds the element under the pointer, and takes it into the message or out of it again. */
export function useElementPicker(page: AnnotatorPage, canPick: boolean): ElementPicker {
  const { annotations, drafts, toasts } = useApp();
  const [picked, setPicked] = useState<readonly ElementBox[]>([]);
  const [hover, setHover] = useState<ElementBox | null>(null);
  /** The newest place of the pointer; null when it has left. */
  const pointer = useRef<Point>(null);
  const isAsking = useRef(false);
  const mayPick = useRef(canPick);
  const isMounted = useRef(true);

  useEffect(() => {
    mayPick.current = canPick;
    if (!canPick) setHover(null);
  }, [canPick]);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  // The user may take an element out of the message where they write it.
  useEffect(() => {
    const keepAttached = () => {
      const attached = new Set(annotations.pageElementsInDraft().map(({ selector }) => selector));
      setPicked(known => known.filter(({ selector }) => attached.has(selector)));
    };
    return drafts.subscribe(keepAttached);
  }, [drafts, annotations]);

  /** One question at a time: the newest place waits for the answer. */
  const ask = async () => {
    if (isAsking.current) return;
    isAsking.current = true;
    while (isMounted.current && mayPick.current && pointer.current) {
      const point = pointer.current;
      const box = await page.box(...point).catch(() => null);
      if (pointer.current !== point) continue;
      if (isMounted.current && mayPick.current) setHover(box);
      break;
    }
    isAsking.current = false;
  };

  const pick = async ([x, y]: Point) => {
    if (!mayPick.current) return;
    const element = await page.element(x, y).catch(() => null);
    if (!mayPick.current || !isMounted.current) return;
    if (!element) return toasts.toastKey('browser.annotate.nothing');
    const { selector, rect } = element;
    const name = pageElementTag(element);
    const result = await annotations.togglePageElement(element);
    if (result === 'failed') return;
    setPicked(known => {
      const others = known.filter(other => other.selector !== selector);
      return result === 'added' ? [...others, { selector, rect, name }] : others;
    });
    toasts.toastKey(RESULT_KEYS[result], 'info', { name });
  };

  return {
    picked,
    hover: canPick && !picked.some(({ selector }) => selector === hover?.selector) ? hover : null,
    follow(point: Point | null) {
      pointer.current = point;
      if (!point) setHover(null);
      else if (canPick) void ask();
    },
    pick,
  };
}
