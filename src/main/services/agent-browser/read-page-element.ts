/** A page may answer anything about its elements: this keeps what has the right form and size. */
import {
  type ElementBox,
  type PageElement,
  pageElementTag,
} from '../../../domain/browser/page-elements.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { masked } from './masked-text.ts';

// A text that the page has cut already ends in one character more.
const TEXT_MAX = 200 + 1;
const HTML_MAX = 4000 + 1;
const SELECTOR_MAX = 1000;
const TAG_MAX = 64;
const COMPONENT_NAME_MAX = 120;
const CHAIN_MAX = 8;
const NAME_MAX = 64;
const VALUE_MAX = 200;
const STYLES_MAX = 40;
const PROPS_MAX = 16;

/** Null for what is no element that could be picked. */
export function readPageElement(answer: unknown, url: string): PageElement | null {
  const element = parsePageElement(answer, url);
  if (!element) return null;
  const { text, html, component } = element;
  return {
    ...element,
    url: masked(url),
    text: masked(text),
    html: masked(html),
    component: component && {
      ...component,
      props: Object.fromEntries(
        Object.entries(component.props).map(([name, value]) => [name, masked(String(value))]),
      ),
    },
  };
}

export function readElementBox(answer: unknown, url: string): ElementBox | null {
  const element = parsePageElement(answer, url);
  return (
    element && { selector: element.selector, name: pageElementTag(element), rect: element.rect }
  );
}

/** For an element that was seen in a smaller picture of its page. */
export function scaledRect<Placed extends Pick<PageElement, 'rect'>>(
  placed: Placed,
  scale: number,
): Placed {
  if (scale === 1) return placed;
  const { x, y, width, height } = placed.rect;
  const rect = { x: x / scale, y: y / scale, width: width / scale, height: height / scale };
  return { ...placed, rect };
}

function parsePageElement(answer: unknown, url: string): PageElement | null {
  if (!isRecord(answer)) return null;
  const tag = cut(answer.tag, TAG_MAX);
  const selector = cut(answer.selector, SELECTOR_MAX);
  const text = cut(answer.text, TEXT_MAX);
  const html = cut(answer.html, HTML_MAX);
  const rect = readRect(answer.rect);
  if (tag === null || tag === 'html' || !/^[a-z][a-z0-9-]*$/.test(tag)) return null;
  if (selector === null || text === null || html === null || rect === null) return null;
  return {
    url,
    tag,
    selector,
    text,
    html,
    styles: readTexts(answer.styles, STYLES_MAX),
    rect,
    component: readComponent(answer.react),
  };
}

function readComponent(value: unknown): PageElement['component'] {
  if (!isRecord(value)) return null;
  const component = cut(value.component, COMPONENT_NAME_MAX);
  if (!component) return null;
  const chain = (Array.isArray(value.chain) ? value.chain : [])
    .slice(0, CHAIN_MAX)
    .map(name => cut(name, COMPONENT_NAME_MAX))
    .filter(name => name !== null)
    .filter(name => name !== '');
  return {
    component,
    chain: chain.length > 0 ? chain : [component],
    props: readTexts(value.props, PROPS_MAX),
  };
}

function readTexts(value: unknown, maximum: number): Readonly<Record<string, string>> {
  const entries = isRecord(value) ? Object.entries(value).slice(0, maximum) : [];
  const texts = entries.map(([name, text]) => [cut(name, NAME_MAX), cut(text, VALUE_MAX)] as const);
  return Object.fromEntries(
    texts.filter(([name, text]) => name && name !== '__proto__' && text !== null),
  );
}

function readRect(value: unknown): PageElement['rect'] | null {
  if (!isRecord(value)) return null;
  const { x, y, width, height } = value;
  return isFiniteNumber(x) && isFiniteNumber(y) && isFiniteNumber(width) && isFiniteNumber(height)
    ? { x, y, width, height }
    : null;
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

function cut(value: unknown, maximum: number): string | null {
  if (typeof value !== 'string') return null;
  return value.length > maximum ? `${cutText(value, maximum)}…` : value;
}
