import type { SkillImportCandidate, SkillImportScan } from '../../domain/skills/skills.ts';
import type { ImportApp, ImportRow, ImportRows } from '../connectors/import-rows.ts';
import type { Translator } from '../texts/translator.ts';

const PROBLEMS = {
  'too-deep': 'skills.import.tooDeep',
  'too-large': 'skills.import.tooLarge',
  invalid: 'skills.import.invalid',
} as const;

/** What the import shows of the skills of one application. */
export function skillImportRows(scan: SkillImportScan, app: ImportApp, t: Translator): ImportRows {
  const isOfApp = ({ source }: { readonly source: ImportApp }) => source === app;
  return {
    sources: scan.sources.filter(isOfApp).map(({ source, status }) => ({
      label: t(`skills.source.${source}`),
      found: status === 'found',
      unreadable: false,
    })),
    rows: scan.items.filter(isOfApp).map(item => rowOf(item, t)),
  };
}

function rowOf(item: SkillImportCandidate, t: Translator): ImportRow {
  const { key, name, description, source, problem, exists, extraFiles } = item;
  const note = () => {
    if (exists) return t('skills.import.replaces');
    return extraFiles > 0 ? t('skills.files', { count: extraFiles }) : undefined;
  };
  return {
    key,
    title: name,
    subtitle: description || undefined,
    source: t(`skills.source.${source}`),
    blocked: problem && t(PROBLEMS[problem]),
    note: note(),
  };
}
