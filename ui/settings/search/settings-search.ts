/** Finds settings by words of what stands on their pages, in the language of the screens. */
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { matchesQuery, normalized } from './query.ts';
import type { SearchLabel } from './search-labels.ts';

export interface SearchEntry {
  readonly section: SettingsSectionId;
  readonly title: string;
  /** The texts of its settings, none of them twice. */
  readonly labels: readonly string[];
  /** The marks of the elements that some labels lead to. */
  readonly targets: ReadonlyMap<string, string>;
}

export interface SearchResult {
  readonly section: SettingsSectionId;
  readonly title: string;
  /** The text that was found: of a setting, or the title itself. */
  readonly label: string;
  readonly target: string | undefined;
}

export type LabelsOfSections = readonly (readonly [SettingsSectionId, readonly SearchLabel[]])[];

const LABELS_PER_SECTION = 5;

export function settingsSearchEntries(
  t: Translator,
  sections: LabelsOfSections,
): readonly SearchEntry[] {
  return sections.map(([section, labels]) => ({
    section,
    title: t(`settings.${section}`),
    labels: [...new Set(labels.map(label => t(typeof label === 'string' ? label : label.key)))],
    targets: new Map(
      labels.flatMap(label => (typeof label === 'string' ? [] : [[t(label.key), label.target]])),
    ),
  }));
}

/** What is called as the query comes first, then what begins with it. */
export function settingsSearchResults(
  entries: readonly SearchEntry[],
  query: string,
): readonly SearchResult[] {
  const wanted = normalized(query);
  return entries
    .flatMap(({ section, title, labels, targets }) =>
      foundLabels(title, labels, query).map(label => ({
        section,
        title,
        label,
        target: targets.get(label),
      })),
    )
    .sort((a, b) => rank(a.label, wanted) - rank(b.label, wanted));
}

/** A section that is found as a whole isn't listed once more for what it holds. */
function foundLabels(title: string, labels: readonly string[], query: string): readonly string[] {
  if (matchesQuery(title, query)) return [title];
  return labels.filter(label => matchesQuery(label, query)).slice(0, LABELS_PER_SECTION);
}

function rank(label: string, wanted: string): number {
  const text = normalized(label);
  if (text === wanted) return 0;
  return text.startsWith(wanted) ? 1 : 2;
}
