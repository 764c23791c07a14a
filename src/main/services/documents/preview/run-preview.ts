/** Has the toolkit turn a document into something that a window can show. */
import { defaultExec } from '../../sandbox/default-launch.ts';
import type { ExecResult } from '../../sandbox/sandbox-driver.ts';
import type { DocumentKit } from '../document-kit.ts';
import { TOOLKIT_PACKAGE } from '../toolkit-source.ts';
import { PREVIEW_SHEETS_MAX } from './parse-sheets.ts';

const PREVIEW_TIMEOUT_MS = 300_000;

/** What the command makes goes into the output folder, and its answer to the standard output. */
export type RunPreview = (kit: DocumentKit, file: string, folder: string) => Promise<ExecResult>;

export const runPreview: RunPreview = ({ python, soffice }, file, folder) =>
  defaultExec(
    [python, '-m', `${TOOLKIT_PACKAGE}.cli`, 'preview', file, '--out', folder, '--json'],
    {
      timeoutMs: PREVIEW_TIMEOUT_MS,
      env: {
        ...(soffice !== null && { TARN_SOFFICE: soffice }),
        PYTHONDONTWRITEBYTECODE: '1',
        PYTHONUTF8: '1',
        PYTHONIOENCODING: 'utf-8',
        // Else Python would run modules that lie in the folder where we were started.
        PYTHONSAFEPATH: '1',
        TARN_PREVIEW_SHEETS_MAX: String(PREVIEW_SHEETS_MAX),
      },
    },
  );
