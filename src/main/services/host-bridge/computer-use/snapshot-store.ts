/** What the agent has read of applications' windows, and calls by its references. */
import type { ElementRecord, HostApp } from '../backends/host-backend.ts';
import { shorten } from './tool-texts.ts';

const MAX_SNAPSHOTS = 8;
const REFERENCE = /^s(\d{1,9}):e(\d{1,6})$/;
const MAX_INDENT = 12;
const TITLE_LENGTH = 80;
const TEXT_LENGTH = 100;

export type KnownElement = Pick<ElementRecord, 'path' | 'role' | 'name'>;

export interface Snapshot {
  readonly id: number;
  readonly app: HostApp;
  /** The title of the window; empty when the system told none. */
  readonly window: string;
  /** By their numbers, which begin with 1. Only those that one can act on or read. */
  readonly elements: ReadonlyMap<number, ElementRecord>;
}

export class SnapshotStore {
  /** Oldest first. */
  readonly #snapshots = new Map<number, Snapshot>();
  #lastId = 0;

  add(app: HostApp, window: string, elements: readonly ElementRecord[]): Snapshot {
    this.#lastId += 1;
    const numbered = elements
      .filter(isTarget)
      .map((element, index) => [index + 1, element] as const);
    const snapshot = { id: this.#lastId, app, window, elements: new Map(numbered) };
    this.#snapshots.set(snapshot.id, snapshot);
    const [oldest = 0] = this.#snapshots.keys();
    if (this.#snapshots.size > MAX_SNAPSHOTS) this.#snapshots.delete(oldest);
    return snapshot;
  }

  /** A text is why there is no such element. */
  lookup(
    reference: string,
  ): { readonly snapshot: Snapshot; readonly element: KnownElement } | string {
    const [, id, number] = REFERENCE.exec(reference.trim()) ?? [];
    if (!id || !number) {
      return `Некорректная ссылка «${reference}»: ожидается вид s3:e12 из snapshot`;
    }
    const snapshot = this.#snapshots.get(Number(id));
    if (!snapshot) {
      return `Снимок s${Number(id)} устарел или не существует: сделайте новый snapshot`;
    }
    const element = snapshot.elements.get(Number(number));
    return element
      ? { snapshot, element }
      : `В снимке s${Number(id)} нет элемента e${Number(number)}`;
  }
}

function isTarget({ actions, settable, name, value }: ElementRecord): boolean {
  return Boolean(actions.length > 0 || settable || name.trim() || value?.trim());
}

export interface SnapshotForm {
  /** What the bounds are given in. */
  readonly unit: string;
  /** There was more than the system may read. */
  readonly truncated: boolean;
}

export function formatSnapshot(snapshot: Snapshot, { unit, truncated }: SnapshotForm): string {
  const { id, app, window, elements } = snapshot;
  const title = window && `, window «${shorten(window, TITLE_LENGTH)}»`;
  const rest = truncated ? ', truncated (narrow with depth or another window)' : '';
  return [
    `Snapshot s${id} of «${app.name}» (pid ${app.pid})${title}: ${elements.size} elements${rest}.`,
    `Act with click_element / set_value / element_action by ref; they work in the background, without moving the user's mouse. Bounds are ${unit}. Refs go stale when the UI changes: take a new snapshot then.`,
    ...[...elements].map(([number, element]) => elementLine(`s${id}:e${number}`, element)),
  ].join('\n');
}

function elementLine(reference: string, element: ElementRecord): string {
  const { depth, role, name, value, x, y, width, height, actions } = element;
  const flags = [
    element.focused && 'focused',
    element.enabled === false && 'disabled',
    element.settable && 'editable',
  ].filter(Boolean);
  return [
    `${'  '.repeat(Math.min(depth, MAX_INDENT))}[${reference}] ${role}`,
    name.trim() && `"${shorten(name, TEXT_LENGTH)}"`,
    value?.trim() && `value="${shorten(value, TEXT_LENGTH)}"`,
    x !== undefined && width !== undefined && `[${x},${y},${width}x${height}]`,
    flags.length > 0 && `(${flags.join(', ')})`,
    actions.length > 0 && `actions: ${actions.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' ');
}
