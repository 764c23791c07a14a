/** The import of connectors, as the dialog of imports needs it. */
import { useRef } from 'react';
import {
  type ImportApp,
  type ImportRows,
  importScanForApp,
  importSourceRows,
  newConnectorSlots,
} from '../../../src/application/connectors/import-rows.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type {
  ConnectorImportItem,
  ConnectorImports,
} from '../../../src/domain/connectors/connector-imports.ts';
import { CONNECTORS_MAX } from '../../../src/domain/settings/settings-document.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';

const NOTHING: ConnectorImports = { sources: [], items: [] };

interface ConnectorImport {
  load(app: ImportApp): Promise<ImportRows>;
  run(keys: readonly string[]): Promise<void>;
  capacityError(keys: readonly string[]): string | undefined;
}

export function useConnectorImport(onError: (key: string, text: string) => void): ConnectorImport {
  const t = useT();
  const { connectors, store, toasts } = useApp();
  /** What the dialog shows. */
  const scan = useRef(NOTHING);
  const loads = useRef(0);
  const own = () => store.get().settings.connectors;
  const pickedItems = (keys: readonly string[]) =>
    scan.current.items.filter(({ key }) => keys.includes(key));
  const needsMoreThanIsFree = (items: readonly ConnectorImportItem[]) =>
    newConnectorSlots(items, own()) > freeSlots();
  const freeSlots = () => Math.max(0, CONNECTORS_MAX - own().length);

  return {
    async load(app) {
      const load = ++loads.current;
      const found = importScanForApp(await connectors.scanConnectorImports(), app);
      if (load === loads.current) scan.current = found;
      return importSourceRows(found, own(), t);
    },

    capacityError(keys) {
      const items = pickedItems(keys);
      if (!needsMoreThanIsFree(items)) return undefined;
      const selected = newConnectorSlots(items, own());
      return t('settings.connectors.importCapacity', { selected, available: freeSlots() });
    },

    /** One that fails doesn't keep the others: its error stands at its row. */
    async run(keys) {
      const items = pickedItems(keys);
      let count = 0;
      for (const item of items) {
        if (needsMoreThanIsFree([item])) continue;
        try {
          await connectors.importConnector(item);
          count += 1;
        } catch (error) {
          onError(item.catalogId ?? item.connectorId ?? 'custom', errorMessageText(t, error));
        }
      }
      const total = items.length;
      toasts.toastKey('settings.connectors.imported', count < total ? 'error' : 'info', {
        count,
        total,
      });
    },
  };
}
