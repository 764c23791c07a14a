/**
 * Adds, switches and removes the connectors of this computer. What is on is also chosen for new
 * tasks and for the open chat. The last thing that the user does with a connector wins: what was
 * begun earlier goes on, but writes nothing any more.
 */
import { connectorOf } from '../../domain/connectors/catalog-entry.ts';
import type { ConnectorCatalogEntry } from '../../domain/connectors/connector-catalog.ts';
import type {
  ConnectorImportItem,
  ConnectorImports,
} from '../../domain/connectors/connector-imports.ts';
import { connectorUrl } from '../../domain/connectors/connector-url.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ConnectorEntry } from '../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { WindowSettings } from '../app/default-settings.ts';
import { chatById } from '../chats/stored-chats.ts';

export type ConnectorsDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'optimistic' | 'patchSettings' | 'flushSettings' | 'updateTaskSettings'
>;

type Connectors = readonly ConnectorEntry[];
type IsCurrent = () => boolean;

export class ConnectorsController {
  readonly #core: ConnectorsDeps;
  /** The newest operation on each connector. */
  readonly #operations = new Map<string, symbol>();
  #disposed = false;

  constructor(core: ConnectorsDeps) {
    this.#core = core;
  }

  /** Connects a service of the catalogue; the user may have to sign in with the browser. */
  addConnector(catalogId: string, apiKey?: string): Promise<void> {
    return this.#install(catalogId, () =>
      this.#core.ports.settings.connectConnector(catalogId, apiKey),
    );
  }

  scanConnectorImports(): Promise<ConnectorImports> {
    return this.#core.ports.settings.scanConnectorImports();
  }

  async importConnector(item: ConnectorImportItem): Promise<void> {
    const { kind, url, catalogId, connectorId } = item;
    if (kind === 'url' && url !== undefined) {
      const isKnown = this.#connectors.some(own => own.catalogId === undefined && own.url === url);
      if (!isKnown) await this.addCustomConnector(url, item.name);
    } else if (kind === 'hosted' && connectorId !== undefined) {
      await this.#importHosted(connectorId, item);
    } else if (kind === 'catalog' && catalogId !== undefined) {
      await this.#install(catalogId, () => this.#core.ports.settings.importConnector(item.key));
    } else {
      throw new VerdalError('connector-import-unsupported');
    }
  }

  removeConnector(id: string): Promise<void> {
    return this.#operation(id, async isCurrent => {
      const { optimistic, ports, flushSettings } = this.#core;
      const own = this.#connectors.find(connector => connector.id === id);
      // The main process holds the keys and the connections of all but plain addresses.
      const isConnected = own?.catalogId !== undefined || own?.hosted !== undefined;
      await optimistic.run(
        `connector:${id}`,
        {
          select: state => state.settings,
          change: settings => ({ settings: withoutConnector(settings, id) }),
        },
        async () => {
          if (isConnected && isCurrent()) await ports.settings.disconnectConnector(id);
        },
      );
      if (isCurrent()) await this.#select(id, false, isCurrent);
      if (isCurrent()) await flushSettings();
    });
  }

  /** An empty name becomes the name of the host. */
  async addCustomConnector(address: string, name: string): Promise<void> {
    const url = connectorUrl(address);
    if (!url) throw new VerdalError('connector-url-unsupported');
    const id = `custom_${crypto.randomUUID().replaceAll('-', '')}`;
    const connector: ConnectorEntry = {
      id,
      name: name.trim() || url.hostname,
      url: url.href,
      auth: 'none',
      enabled: true,
      status: 'unknown',
    };
    await this.#operation(id, isCurrent => this.#commitLast(connector, isCurrent));
  }

  toggleConnector(id: string, on: boolean): Promise<void> {
    const own = this.#connectors.find(connector => connector.id === id);
    if (on && own?.catalogId !== undefined) return this.addConnector(own.catalogId);
    return this.#operation(id, async isCurrent => {
      const toggled = this.#connectors.map(connector =>
        connector.id === id ? { ...connector, enabled: on } : connector,
      );
      await this.#commit(toggled, id, on, isCurrent);
    });
  }

  dispose(): void {
    this.#disposed = true;
    this.#operations.clear();
  }

  get #connectors(): Connectors {
    return this.#core.store.get().settings.connectors;
  }

  /** Lists the connector before it is connected: its row shows how that goes. */
  #install(catalogId: string, connect: () => Promise<ConnectorEntry>): Promise<void> {
    return this.#operation(catalogId, async isCurrent => {
      const entry = await catalogueEntry(catalogId);
      if (!isCurrent() || !(await this.#commitLast(connectorOf(entry), isCurrent))) return;
      try {
        const connected = await connect();
        if (isCurrent()) await this.#replace(connected);
      } catch (error) {
        if (!isCurrent()) return;
        const status = entry.auth === 'oauth' ? 'auth-required' : 'error';
        await this.#replace({ ...connectorOf(entry), status });
        throw error;
      }
    });
  }

  /** A server that could not be reached is listed too: the user can try again. */
  #importHosted(id: string, item: ConnectorImportItem): Promise<void> {
    return this.#operation(id, async isCurrent => {
      let failure: unknown;
      const connector = await this.#core.ports.settings
        .importConnector(item.key)
        .catch((error: unknown): ConnectorEntry => {
          failure = error;
          return unreachable(id, item);
        });
      if (!isCurrent() || !(await this.#commitLast(connector, isCurrent))) return;
      if (failure !== undefined) throw failure;
    });
  }

  /** Saves the connector at the end of the list, switched on. Answers whether it did. */
  #commitLast(connector: ConnectorEntry, isCurrent: IsCurrent): Promise<boolean> {
    const others = this.#connectors.filter(({ id }) => id !== connector.id);
    return this.#commit([...others, connector], connector.id, true, isCurrent);
  }

  async #commit(
    connectors: Connectors,
    id: string,
    on: boolean,
    isCurrent: IsCurrent,
  ): Promise<boolean> {
    this.#core.patchSettings({ connectors });
    await this.#select(id, on, isCurrent);
    if (!isCurrent()) return false;
    await this.#core.flushSettings();
    return true;
  }

  async #replace(connector: ConnectorEntry): Promise<void> {
    const { patchSettings, flushSettings } = this.#core;
    patchSettings({
      connectors: this.#connectors.map(own => (own.id === connector.id ? connector : own)),
    });
    await flushSettings();
  }

  /** For new tasks, the one that is being written, and the open chat. */
  async #select(id: string, on: boolean, isCurrent: IsCurrent): Promise<void> {
    const { store, updateTaskSettings } = this.#core;
    store.patch(({ settings, draftSettings }) => ({
      settings: { ...settings, defaultTask: withSelected(settings.defaultTask, id, on) },
      draftSettings: withSelected(draftSettings, id, on),
    }));
    if (!isCurrent()) return;
    const chat = chatById(store.get(), store.get().activeChatId);
    if (!chat) return;
    const { tools } = withSelected(chat.settings, id, on);
    await updateTaskSettings({ tools }, chat.id);
  }

  async #operation<Result>(
    key: string,
    work: (isCurrent: IsCurrent) => Promise<Result>,
  ): Promise<void> {
    if (this.#disposed) throw new VerdalError('operation-cancelled');
    const token = Symbol(key);
    const isCurrent = () => this.#operations.get(key) === token;
    this.#operations.set(key, token);
    try {
      await work(isCurrent);
    } finally {
      if (isCurrent()) this.#operations.delete(key);
    }
  }
}

/** The catalogue is large: windows that open no connectors go without it. */
async function catalogueEntry(id: string): Promise<ConnectorCatalogEntry> {
  const { catalogConnector } = await import('../../domain/connectors/connector-catalog.ts');
  const entry = catalogConnector(id);
  if (!entry) throw new VerdalError('connector-unknown');
  return entry;
}

function unreachable(id: string, item: ConnectorImportItem): ConnectorEntry {
  const { name, url = '', hosted = 'command' } = item;
  return { id, name, url, auth: 'none', hosted, enabled: true, status: 'error' };
}

function withoutConnector(settings: WindowSettings, id: string): WindowSettings {
  return { ...settings, connectors: settings.connectors.filter(own => own.id !== id) };
}

function withSelected(task: TaskSettings, id: string, on: boolean): TaskSettings {
  const selected = new Set(task.tools.connectors);
  if (on) selected.add(id);
  else selected.delete(id);
  return { ...task, tools: { ...task.tools, connectors: [...selected] } };
}
