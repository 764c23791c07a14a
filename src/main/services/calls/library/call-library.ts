/** The calls as a library: searched through, and given out as files. */
import { setImmediate } from 'node:timers/promises';
import type { CallExportFormat } from '../../../../domain/calls/call-exports.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { CallSearchEntry } from '../../../../domain/calls/call-search.ts';
import { speakerLabel } from '../../../../domain/calls/speakers.ts';
import { type ExportedFile, exportCall } from '../exports/export-call.ts';
import type { ExportLanguage } from '../exports/export-texts.ts';
import { CallSearchIndex, type CallSearchOptions } from '../search/call-search-index.ts';

/** After so long, whoever else waits has a turn. */
const TURN_MS = 10;

export interface CallLibraryOptions {
  /** All calls as they are now. */
  readonly records: () => readonly CallRecord[];
  /** Fails for a call that isn't there. */
  readonly call: (id: string) => CallRecord;
  readonly language: () => ExportLanguage;
  readonly log: (line: string) => void;
}

export class CallLibrary {
  readonly #options: CallLibraryOptions;
  readonly #index: CallSearchIndex;

  constructor(options: CallLibraryOptions) {
    this.#options = options;
    this.#index = new CallSearchIndex(
      ({ speakers }) => speakerLabel(speakers, options.language()),
      options.log,
    );
  }

  records(): readonly CallRecord[] {
    return this.#options.records();
  }

  /** The best first. */
  async search(query: string, options: CallSearchOptions): Promise<readonly CallSearchEntry[]> {
    await this.#readTexts();
    this.#index.sync(this.records());
    return this.#index.search(query, options);
  }

  async exportCall(
    id: string,
    format: CallExportFormat,
    timeZone: string | null,
  ): Promise<ExportedFile> {
    const { call, language } = this.#options;
    return exportCall(call(id), format, timeZone, language());
  }

  /** The first search has hundreds of hours to read. */
  async #readTexts(): Promise<void> {
    let since = performance.now();
    for (const call of this.records()) {
      this.#index.set(call);
      if (performance.now() - since < TURN_MS) continue;
      await setImmediate();
      since = performance.now();
    }
  }
}
