/**
 * A page as its agent reads it: one line for each thing that a screen reader would name. What can be
 * used bears a ref, under which the agent names it again.
 */
import { redactSecrets } from '../log/secrets.ts';
import { maskedBeginning } from './masked-text.ts';

const OUTLINE_LINES_MAX = 800;
const OUTLINE_TEXT_MAX = 24_000;

const INTERACTIVE = new Set([
  'button',
  'link',
  'textbox',
  'searchbox',
  'combobox',
  'checkbox',
  'radio',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'tab',
  'switch',
  'slider',
  'option',
  'listbox',
  'spinbutton',
  'treeitem',
]);

/** They say nothing unless they have a name. */
const SILENT = new Set([
  'generic',
  'none',
  'presentation',
  'LineBreak',
  'RootWebArea',
  'WebArea',
  'GenericContainer',
  'Section',
]);

const FLAGS = new Set(['checked', 'selected', 'expanded', 'disabled', 'focused', 'required']);

/** One piece of a text that is drawn in several: it repeats what its text has said. */
const TEXT_PIECE = 'InlineTextBox';

interface AxValue {
  readonly value?: unknown;
}

/** A node of the browser's accessibility tree, as far as we read it. */
export interface AxNode {
  readonly nodeId: string;
  readonly parentId?: string;
  readonly childIds?: readonly string[];
  readonly ignored?: boolean;
  readonly role?: AxValue;
  readonly name?: AxValue;
  readonly value?: AxValue;
  readonly properties?: readonly { readonly name: string; readonly value: AxValue }[];
  readonly backendDOMNodeId?: number;
}

/** What a ref stood for when the agent read it. */
export interface RefTarget {
  readonly role: string;
  readonly name: string;
}

export function outlineOf(nodes: readonly AxNode[], url: string): string {
  const byId = new Map(nodes.map(node => [node.nodeId, node]));
  const root = nodes.find(({ parentId }) => parentId === undefined || !byId.has(parentId));
  // The name of a document is its title.
  const lines = [`Page: ${quoted(textOf(root?.name), 300)} ${redactSecrets(url)}`];
  let length = 0;
  const isFull = () => lines.length >= OUTLINE_LINES_MAX || length >= OUTLINE_TEXT_MAX;

  // A page can nest deeper than our own calls could.
  const ahead = root ? [{ node: root, depth: 0 }] : [];
  for (let next = ahead.pop(); next && !isFull(); next = ahead.pop()) {
    const { node, depth } = next;
    const role = textOf(node.role);
    if (role === TEXT_PIECE) continue;
    const name = textOf(node.name);
    const isShown = !node.ignored && (name !== '' || !SILENT.has(role));
    const described = isShown && describe(node, role, name, byId);
    if (described) {
      const line = `${'  '.repeat(depth)}- ${described}`;
      lines.push(line);
      length += line.length;
    }
    for (const id of node.childIds?.toReversed() ?? []) {
      const child = byId.get(id);
      if (child) ahead.push({ node: child, depth: isShown ? depth + 1 : depth });
    }
  }
  if (isFull()) lines.push('… (the page is longer: scroll and take another snapshot)');
  return lines.join('\n');
}

/** What can be used on the page, by its refs. */
export function refTargets(nodes: readonly AxNode[]): ReadonlyMap<string, RefTarget> {
  const targets = new Map<string, RefTarget>();
  for (const node of nodes) {
    const role = textOf(node.role);
    const ref = node.ignored ? undefined : refOf(node, role);
    if (ref) targets.set(ref, { role, name: textOf(node.name) });
  }
  return targets;
}

/** The one node that is what the target was, after the page has drawn it anew. */
export function nodeLike(nodes: readonly AxNode[], target: RefTarget): number | undefined {
  if (target.name === '') return undefined;
  const [found, another] = nodes.filter(
    node =>
      !node.ignored &&
      node.backendDOMNodeId !== undefined &&
      textOf(node.role) === target.role &&
      textOf(node.name) === target.name,
  );
  return another ? undefined : found?.backendDOMNodeId;
}

export function quoted(text: string, maximum = 200): string {
  return JSON.stringify(maskedBeginning(text, maximum));
}

/** Empty for a text that only repeats the name of what it stands in. */
function describe(
  node: AxNode,
  role: string,
  name: string,
  byId: ReadonlyMap<string, AxNode>,
): string {
  if (role === 'StaticText') {
    const parent = node.parentId === undefined ? undefined : byId.get(node.parentId);
    return name === '' || name === textOf(parent?.name) ? '' : `text ${quoted(name, 400)}`;
  }
  const value = textOf(node.value);
  const flags = flagsOf(node);
  const ref = refOf(node, role);
  return [
    role,
    ...(name === '' ? [] : [quoted(name)]),
    ...(value === '' ? [] : [`= ${quoted(value)}`]),
    ...(flags.length === 0 ? [] : [`(${flags.join(', ')})`]),
    ...(ref ? [`[ref=${ref}]`] : []),
  ].join(' ');
}

/** The browser says "checked" with a word, which may also be "mixed", and all others with a truth. */
function flagsOf({ properties = [] }: AxNode): readonly string[] {
  return properties
    .filter(
      ({ name, value }) => FLAGS.has(name) && (value.value === true || value.value === 'true'),
    )
    .map(({ name }) => name);
}

function refOf({ backendDOMNodeId }: AxNode, role: string): string | undefined {
  return backendDOMNodeId !== undefined && INTERACTIVE.has(role)
    ? `e${backendDOMNodeId}`
    : undefined;
}

function textOf(value: AxValue | undefined): string {
  const text = value?.value;
  if (typeof text === 'number') return String(text);
  return typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '';
}
