/**
 * Shows the browser with which the agents work in a directory of a server, and lets the user drive it.
 * An action counts only for the very view that the user saw.
 */
import { hash } from 'node:crypto';
import {
  REMOTE_BROWSER_IMAGE_MAX,
  viewIdentity,
} from '../../../../domain/browser/remote-browser.ts';
import {
  type RemoteBrowserAction,
  type RemoteBrowserView,
  remoteBrowserActionSchema,
  remoteBrowserViewSchema,
} from '../../../../domain/browser/remote-browser-schema.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import { type ServerTarget, serverTargetSchema } from './server-target.ts';

const VIEW_FRESH_MS = 1000;
const BETWEEN_ACTIONS_MS = 200;
const VIEWS_MAX = 64;
const REQUESTS_MAX = 64;
const JPEG = Buffer.of(0xff, 0xd8, 0xff);

export interface RemoteBrowserOptions {
  readonly connections: Pick<RemoteConnections, 'get' | 'directControl'>;
  /** In milliseconds; it never goes back. */
  readonly now?: () => number;
}

interface SeenView {
  readonly view: RemoteBrowserView;
  readonly at: number;
}

/** An element as the page describes it, whatever that may be. */
export interface InspectedElement {
  readonly element: unknown;
  /** Of the page. */
  readonly url: string;
}

interface Place extends ServerTarget {
  readonly key: string;
}

export class RemoteBrowserService {
  readonly #connections: RemoteBrowserOptions['connections'];
  readonly #now: () => number;
  /** By place, in the order in which they were first seen. */
  readonly #seen = new Map<string, SeenView>();
  readonly #actedAt = new Map<string, number>();
  readonly #running = new Map<string, Promise<RemoteBrowserView>>();

  constructor({ connections, now = () => performance.now() }: RemoteBrowserOptions) {
    this.#connections = connections;
    this.#now = now;
  }

  async view(target: ServerTarget): Promise<RemoteBrowserView> {
    const place = this.#placeOf(target);
    const running = this.#running.get(place.key);
    if (running) return running;
    const seen = this.#seen.get(place.key);
    if (seen && this.#now() - seen.at < VIEW_FRESH_MS) return seen.view;
    return this.#run(place, 'browser.view');
  }

  async action(target: ServerTarget, wanted: RemoteBrowserAction): Promise<RemoteBrowserView> {
    const place = this.#placeOf(target);
    const { key } = place;
    const action = remoteBrowserActionSchema.parse(wanted);
    const now = this.#now();
    const last = this.#actedAt.get(key) ?? Number.NEGATIVE_INFINITY;
    if (this.#running.has(key) || now - last < BETWEEN_ACTIONS_MS) throw busy();
    const { view } = this.#seen.get(key) ?? {};
    const aimedAt = viewIdentity({ ...action, revision: action.expectedRevision });
    if (!view || viewIdentity(view) !== aimedAt) throw stale();
    this.#actedAt.set(key, now);
    return this.#run(place, 'browser.action', { action });
  }

  /** At a point of the last view; `light` when only its place is wanted. */
  async inspect(
    target: ServerTarget,
    x: number,
    y: number,
    light: boolean,
  ): Promise<InspectedElement> {
    const { key, connectionId, directory } = this.#placeOf(target);
    const { view } = this.#seen.get(key) ?? {};
    if (view?.status !== 'ready') throw stale();
    const { scope, instanceId, viewport, url } = view;
    const point = {
      scope,
      instanceId,
      x: Math.floor(Math.min(x, viewport.width - 1)),
      y: Math.floor(Math.min(y, viewport.height - 1)),
      light,
    };
    const answer = await this.#connections.directControl(
      connectionId,
      directory,
      'browser.inspect',
      { directory, point },
    );
    return { element: (isRecord(answer) && answer.element) || null, url };
  }

  /** Deletes what the browser keeps for the directory, with its sign-ins. */
  async clear(target: ServerTarget): Promise<void> {
    const { key, connectionId, directory } = this.#placeOf(target);
    await this.#connections.directControl(connectionId, directory, 'browser.clear', { directory });
    this.#forget(key);
  }

  #placeOf(target: ServerTarget): Place {
    const { connectionId, directory } = serverTargetSchema.parse(target);
    const { kind, status } = this.#connections.get(connectionId);
    if (kind !== 'opencode' || status !== 'connected') {
      throw new VerdalError('remote-browser-unavailable');
    }
    const key = hash('sha256', `${connectionId}\0${directory}`);
    return { connectionId, directory, key };
  }

  async #run(
    place: Place,
    operation: 'browser.view' | 'browser.action',
    wanted: object = {},
  ): Promise<RemoteBrowserView> {
    const { key } = place;
    if (this.#running.size >= REQUESTS_MAX) throw busy();
    const running = this.#ask(place, operation, wanted);
    this.#running.set(key, running);
    try {
      return await running;
    } catch (error) {
      this.#forget(key);
      throw error;
    } finally {
      this.#running.delete(key);
    }
  }

  async #ask(
    { key, connectionId, directory }: Place,
    operation: 'browser.view' | 'browser.action',
    wanted: object,
  ): Promise<RemoteBrowserView> {
    const payload = { directory, ...wanted };
    const answer = await this.#connections.directControl(
      connectionId,
      directory,
      operation,
      payload,
    );
    const view = remoteBrowserViewSchema.parse(answer);
    if (view.image && !isPicture(view.image.data)) {
      throw new VerdalError('remote-browser-invalid-frame');
    }
    this.#seen.set(key, { view, at: this.#now() });
    const [oldest] = this.#seen.keys();
    if (this.#seen.size > VIEWS_MAX && oldest !== undefined) this.#forget(oldest);
    return view;
  }

  #forget(key: string): void {
    this.#seen.delete(key);
    this.#actedAt.delete(key);
  }
}

function isPicture(data: string): boolean {
  const bytes = Buffer.from(data, 'base64');
  return bytes.length <= REMOTE_BROWSER_IMAGE_MAX && bytes.subarray(0, JPEG.length).equals(JPEG);
}

function busy(): VerdalError {
  return new VerdalError('remote-browser-busy');
}

function stale(): VerdalError {
  return new VerdalError('remote-browser-stale-view');
}
