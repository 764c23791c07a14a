/** An element of a web page that the user picked for the agent, and how it is named. */
import { cutText } from '../../shared/plain-text.ts';

const PAGE_ELEMENT_TEXT_MAX = 40;
const FILE_NAME_MAX = 40;

export interface PageElement {
  readonly url: string;
  readonly tag: string;
  readonly selector: string;
  readonly text: string;
  readonly html: string;
  readonly styles: Readonly<Record<string, string>>;
  readonly rect: {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  };
  /** The component of the page's own code that draws the element, when it tells. */
  readonly component: PageComponent | null;
}

/** What follows the pointer while the user picks. */
export interface ElementBox extends Pick<PageElement, 'selector' | 'rect'> {
  readonly name: string;
}

export interface PageComponent {
  readonly component: string;
  /** The components around it, the nearest first. */
  readonly chain: readonly string[];
  readonly props: Readonly<Record<string, unknown>>;
}

type Named = Pick<PageElement, 'tag' | 'component'>;

export function pageElementTag({ tag, component }: Named): string {
  return component ? `<${component.component} />` : `<${tag}>`;
}

export function pageElementLabel(element: Named & Pick<PageElement, 'text'>): string {
  const { text } = element;
  const tag = pageElementTag(element);
  if (text === '') return tag;
  const shown = cutText(text, PAGE_ELEMENT_TEXT_MAX);
  return `${tag} ${shown}${shown === text ? '' : '…'}`;
}

/** What an attachment keeps of the element. */
export function describePageElement(element: PageElement) {
  const { url, tag, component, selector, text } = element;
  return {
    url,
    label: pageElementLabel(element),
    tag,
    component: component?.component ?? null,
    chain: component?.chain ?? [],
    selector,
    text,
    props: component?.props ?? {},
  };
}

export function samePageElement(
  one: Pick<PageElement, 'url' | 'selector'>,
  other: Pick<PageElement, 'url' | 'selector'>,
): boolean {
  return one.url === other.url && one.selector === other.selector;
}

export function pageElementFileName({ tag, component }: Named): string {
  const name = (component?.component ?? tag).replace(/[^\p{L}\p{N}_-]/gu, '');
  return `element-${cutText(name, FILE_NAME_MAX) || 'element'}.md`;
}

/** Holds any text: longer than every run of backquotes in it. */
export function markdownFence(text: string): string {
  const longest = Math.max(2, ...Array.from(text.matchAll(/`+/g), ([run]) => run.length));
  return '`'.repeat(longest + 1);
}

export function singleLine(text: string): string {
  return text.replace(/[\r\n\u2028\u2029]+/g, ' ');
}
