import type { ConnectorImportScan } from '../../../../domain/connectors/connector-imports.ts';
import { notAvailable } from '../../../../domain/ports/not-available.ts';

export interface ScanOptions {
  /** Reads only the file that the item is from, and reads it anew. */
  readonly importKey?: string;
}

export async function scanConnectorImports(
  _options: ScanOptions = {},
): Promise<ConnectorImportScan> {
  throw notAvailable('The import of connectors');
}
