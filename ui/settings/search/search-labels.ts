/** What a section tells the search: the texts of its settings, as they stand on the page right now. */
import type { AppState } from '../../../src/application/app/app-state.ts';
import type { Capabilities } from '../../../src/application/ports/capabilities.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { LoadedSettings } from '../dialog/loaded-settings.tsx';

export interface SearchScope {
  readonly capabilities: Capabilities;
  readonly state: AppState;
  readonly loaded: LoadedSettings;
}

/** The element of the page that the search leads to, where its text alone doesn't tell it apart. */
interface TargetedLabel {
  readonly key: TextKey;
  /** What the element has as `data-settings-search-target`. */
  readonly target: string;
}

export type SearchLabel = TextKey | TargetedLabel;

/** False stands for what the page doesn't show at the moment. */
export type SearchLabels = (scope: SearchScope) => readonly (SearchLabel | false)[];
