/** The programs with which agents and previews work on office documents, once they are prepared. */

/** In the data folder that the profiles of this computer share; sandboxes may read it. */
export const DOCUMENTS_DIR_NAME = 'documents';

export interface DocumentKit {
  readonly id: string;
  /** Runs the package `docs_mcp` and whatever an agent writes. */
  readonly python: string;
  /** Holds `tarn-docs` and `tarn-python`. */
  readonly binDir: string;
  /** LibreOffice's program, where it is installed. */
  readonly soffice: string | null;
}

export type ToolkitState =
  | { readonly kind: 'absent' }
  | { readonly kind: 'preparing'; readonly step: 'uv' | 'python' | 'packages' }
  | { readonly kind: 'ready'; readonly kit: DocumentKit }
  | { readonly kind: 'error'; readonly message: string };
