/** The instructions file of a skill: a name and a description between dashes, then Markdown. */
import { SKILL_DESCRIPTION_MAX, SKILL_NAME_MAX } from '../../shared/skill-schema.ts';
import { continuationOf, frontmatterValue, oneLine, plainLines } from './frontmatter.ts';
import { SKILL_TEXT_MAX, type SkillDraft, skillName } from './skills.ts';

export interface ParsedSkill {
  /** Null when the file has none that a skill can have. */
  readonly name: string | null;
  readonly description: string;
  readonly body: string;
  /** The other lines at the top, as they are: they outlive every edit. */
  readonly extra: string;
}

export function parseSkill(source: string): ParsedSkill {
  const text = plainLines(source);
  const [, top, body = ''] =
    /^---\n(?!---[ \t]*(?:\n|$))([\s\S]*?)\n---[ \t]*(?:\n([\s\S]*))?$/.exec(text) ?? [];
  if (top === undefined) return { name: null, description: '', body: text.trim(), extra: '' };
  const lines = top.split('\n');
  const fields = { name: '', description: '' };
  const extra: string[] = [];
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? '';
    const block = continuationOf(lines, at);
    const [, key, head = ''] = /^(name|description):(.*)$/.exec(line) ?? [];
    if (key === 'name' || key === 'description') fields[key] = frontmatterValue(head.trim(), block);
    else extra.push(line, ...block);
    at += block.length;
  }
  return {
    name: skillName(fields.name) ?? null,
    description: fields.description.trim(),
    body: body.trim(),
    extra: extra.join('\n').trim(),
  };
}

/** The engine passes over a skill whose name reads as a number, a date or a truth value. */
const NOT_A_TEXT = /^(?:\d.*|true|false|null)$/;

export function composeSkill({ name, description, body }: SkillDraft, extra = ''): string {
  return [
    '---',
    `name: ${NOT_A_TEXT.test(name) ? JSON.stringify(name) : name}`,
    `description: ${JSON.stringify(oneLine(description))}`,
    ...(extra.trim() === '' ? [] : [extra.trim()]),
    '---',
    '',
    `${body.trim()}\n`,
  ].join('\n');
}

/** The first thing for which the draft can't be saved. */
export function skillDraftProblem(
  draft: SkillDraft,
): 'name' | 'description' | 'body' | 'size' | null {
  const description = draft.description.trim();
  if (skillName(draft.name) !== draft.name) return 'name';
  if (description === '' || description.length > SKILL_DESCRIPTION_MAX) return 'description';
  if (draft.body.trim() === '') return 'body';
  return composeSkill(draft).length > SKILL_TEXT_MAX ? 'size' : null;
}

/** A name made from any text; null where nothing is left of it. */
export function toSkillName(text: string): string | null {
  const name = text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, SKILL_NAME_MAX)
    .replace(/-+$/, '');
  return skillName(name) ?? null;
}
