/** How an agent's question is read and shown. */
import type { QuestionItem } from '../chats/message-parts.ts';

/** Agents mark the option that they advise at the end of its label. */
const RECOMMENDED =
  /[([（]\s*(?:recommended|рекомендую|рекомендуется|рекомендовано|рекомендация)\s*[)\]）]\s*$/iu;

export interface OptionView {
  readonly label: string;
  /** The option as the agent knows it. */
  readonly value: string;
  readonly description: string;
  readonly recommended: boolean;
}

/** A label that is nothing but the mark stays as it is. */
export function withoutRecommendedMark(label: string): string {
  return label.replace(RECOMMENDED, '').trim() || label;
}

/** The recommended options come first. */
export function optionViews({ options }: Pick<QuestionItem, 'options'>): readonly OptionView[] {
  const views = options.map(({ label, description }) => ({
    label: withoutRecommendedMark(label),
    value: label,
    description,
    recommended: RECOMMENDED.test(label),
  }));
  const { recommended = [], others = [] } = Object.groupBy(views, view =>
    view.recommended ? 'recommended' : 'others',
  );
  return [...recommended, ...others];
}

/** Parts what is asked at the end from what is said before it. */
export function splitQuestion(text: string): { readonly context: string; readonly ask: string } {
  const whole = text.trim();
  const ask =
    whole
      .split(/(?<=[.!?…])\s+|[\r\n]+/)
      .at(-1)
      ?.trim() ?? '';
  if (!ask.endsWith('?')) return { context: '', ask: whole };
  return { context: whole.slice(0, whole.length - ask.length).trim(), ask };
}
