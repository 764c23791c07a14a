/**
 * Keeps the stored list of connectors in step with the live connections. Connecting takes as long as a
 * sign-in: only the latest connect or disconnect of a connector may write what came of it.
 */

import { VerdalError } from '../../../domain/ports/port-errors.ts';
import {
  CONNECTORS_MAX,
  type ConnectorEntry,
  type ConnectorStatus,
} from '../../../domain/settings/settings-document.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { fail } from '../../ports/validators/ipc-validate.ts';
import { log } from '../../services/log/log.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import {
  type Connectors,
  connectorsToStore,
  deactivated,
  sameConnectors,
} from './saved-connectors.ts';

export interface Disconnecting {
  /** Ends its connection, where this application has one; `forget` takes its credentials too. */
  disconnect(id: string, forget: boolean): Promise<void>;
  /** Takes its tools from the agents, as long as that is still wanted. */
  dropTools(id: string, stillWanted: () => boolean): Promise<void>;
}

export class ConnectorList {
  readonly #settings: Pick<SettingsService, 'doc' | 'queued' | 'change'>;
  readonly #connections: Disconnecting;
  /** The latest connect or disconnect of each connector. */
  readonly #attempts = new Map<string, symbol>();
  #revision = 0;

  constructor(
    settings: Pick<SettingsService, 'doc' | 'queued' | 'change'>,
    connections: Disconnecting,
  ) {
    this.#settings = settings;
    this.#connections = connections;
  }

  get entries(): Connectors {
    return this.#settings.doc.connectors ?? [];
  }

  /** Grows with every change that an engine has to follow. */
  get revision(): number {
    return this.#revision;
  }

  /** Stores the connector, connects it, and stores how that went. */
  async connect(
    entry: ConnectorEntry,
    failed: ConnectorStatus,
    connect: () => Promise<unknown>,
  ): Promise<ConnectorEntry> {
    const { id } = entry;
    const attempt = this.#begin(id);
    const isWanted = () => attempt.isLatest() && this.#isEnabled(id);
    const assertWanted = (wanted: boolean) => {
      if (!wanted) throw new VerdalError('connector-connect-cancelled');
    };
    const write = (status: ConnectorStatus) =>
      this.#settings.queued(() => {
        assertWanted(isWanted());
        this.#settings.change({
          connectors: this.entries.map(other => (other.id === id ? { ...entry, status } : other)),
        });
      });
    try {
      await this.#settings.queued(() => {
        assertWanted(attempt.isLatest());
        const others = this.entries.filter(other => other.id !== id);
        if (others.length >= CONNECTORS_MAX) fail('too many connectors');
        this.#settings.change({ connectors: [...others, entry] });
      });
      assertWanted(isWanted());
      try {
        await connect();
      } catch (error) {
        // The connector's own failure is what the user has to know.
        await write(failed).catch(() => {});
        throw error;
      }
      await write('connected');
      return { ...entry, status: 'connected' };
    } finally {
      attempt.end();
    }
  }

  async remove(id: string): Promise<void> {
    const attempt = this.#begin(id);
    const { isLatest } = attempt;
    try {
      await this.#connections.disconnect(id, true);
      if (!isLatest()) return;
      await this.#connections.dropTools(id, isLatest);
      await this.#settings.queued(() => {
        if (!isLatest()) return;
        const others = this.entries.filter(entry => entry.id !== id && entry.catalogId !== id);
        this.#settings.change({ connectors: others });
      });
    } finally {
      attempt.end();
    }
  }

  /** Only inside a queued action. */
  readonly fromSave = (saved: Connectors) => {
    const stored = this.entries;
    const connectors = connectorsToStore(saved, stored);
    if (connectors.length > CONNECTORS_MAX) fail('too many connectors');
    if (!sameConnectors(connectors, stored)) this.#revision += 1;
    const off = deactivated(connectors, stored);
    for (const { id } of off) this.#attempts.delete(id);
    return {
      connectors,
      afterSave: async () => {
        await Promise.all(off.map(connector => this.#turnOff(connector)));
      },
    };
  };

  async #turnOff({ id, catalogId, hosted }: ConnectorEntry): Promise<void> {
    const isOff = () => !this.#attempts.has(id) && !this.#isEnabled(id);
    try {
      if (!isOff()) return;
      const isGone = !this.entries.some(entry => entry.id === id);
      if (catalogId !== undefined || hosted) await this.#connections.disconnect(id, isGone);
      if (isOff()) await this.#connections.dropTools(id, isOff);
    } catch (error) {
      log(`connector ${id} disconnect after save failed: ${messageOf(error)}`);
    }
  }

  #begin(id: string) {
    const attempt = Symbol(id);
    this.#attempts.set(id, attempt);
    this.#revision += 1;
    const isLatest = () => this.#attempts.get(id) === attempt;
    return { isLatest, end: () => isLatest() && this.#attempts.delete(id) };
  }

  #isEnabled(id: string): boolean {
    return this.entries.some(entry => entry.id === id && entry.enabled);
  }
}
