/**
 * The titles that windows word in their language, in Russian: this is how a step keeps them. Only
 * this area of the catalogue is loaded.
 */

import type { ToolTitleLabel } from '../../../../domain/chats/message-parts.ts';
import { TOOL_TITLES_TEXTS } from '../../../../domain/chats/tool-title-texts.ts';

type TitleTexts = typeof TOOL_TITLES_TEXTS;
type CodeOf<Key> = Key extends `chat.toolTitle.${infer Code}` ? Code : never;
type FamilyOf<Code> = Code extends `${infer Family}.finished` ? Family : never;

type TitleCode = CodeOf<keyof TitleTexts>;
/** Titles that differ while the step runs. */
type TitleFamily = FamilyOf<TitleCode>;
export type Phase = 'active' | 'finished';

export interface StepTitle {
  readonly title: string;
  readonly titleLabel?: ToolTitleLabel;
}

export function codedTitle(code: TitleCode, value?: string): StepTitle {
  const { ru } = TOOL_TITLES_TEXTS[`chat.toolTitle.${code}`];
  return {
    title: ru.replace('{value}', () => value ?? ''),
    titleLabel: { code, ...(value !== undefined && { value }) },
  };
}

export function phasedTitle(family: TitleFamily, phase: Phase, value?: string): StepTitle {
  return codedTitle(`${family}.${phase}`, value);
}

/** Nothing when there is no such title, or when it needs a value that is missing. */
export function fittingTitle(family: string, phase: Phase, value?: string): StepTitle | undefined {
  if (!isTitleFamily(family)) return undefined;
  const { ru } = TOOL_TITLES_TEXTS[`chat.toolTitle.${family}.${phase}`];
  return ru.includes('{value}') === (value !== undefined)
    ? phasedTitle(family, phase, value)
    : undefined;
}

function isTitleFamily(family: string): family is TitleFamily {
  return Object.hasOwn(TOOL_TITLES_TEXTS, `chat.toolTitle.${family}.finished`);
}
