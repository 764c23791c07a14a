/** A summary in lines of text: for exports, for agents, and for whoever copies it. */
import {
  type CallDigest,
  DIGEST_SECTIONS,
  type DigestItem,
  type DigestSection,
} from './call-digest.ts';

/** The words and names that the lines are written with. */
export interface DigestLabels {
  readonly owner: string;
  readonly noOwner: string;
  readonly due: string;
  readonly noDue: string;
  readonly clarify: string;
  section(section: DigestSection): string;
  speaker(id: string): string;
  ownerName(item: DigestItem): string | null;
}

export interface FilledSection {
  readonly section: DigestSection;
  readonly items: readonly DigestItem[];
}

/** In the digest's own order, and without those in which nothing stands. */
export function summarySections(digest: CallDigest): readonly FilledSection[] {
  const order = new Set([...(digest.order ?? []), ...DIGEST_SECTIONS]);
  return [...order]
    .map(section => ({ section, items: digest[section] ?? [] }))
    .filter(({ items }) => items.length > 0);
}

/** Who has to do it: an owner that is given as nobody is nobody. */
export function digestOwner({ owner, speaker }: DigestItem): string | null {
  return (owner === undefined ? speaker : owner) || null;
}

export function digestItemLine(
  item: DigestItem,
  section: DigestSection,
  labels: DigestLabels,
  { riskOwners = false } = {},
): string {
  const { text, speaker, due, clarify } = item;
  const isOwned = section === 'risks' && riskOwners && Boolean(item.owner || due);
  if (section === 'tasks' || isOwned) {
    const owner = labels.ownerName(item) ?? labels.noOwner;
    return `${text} — ${labels.owner}: ${owner}; ${labels.due}: ${due || labels.noDue}`;
  }
  const who = speaker ? ` (${labels.speaker(speaker)})` : '';
  const question = section === 'questions' && clarify ? ` — ${labels.clarify}: ${clarify}` : '';
  return text + who + question;
}
