import { cutWithEllipsis } from '../../../../../shared/text-cutting.ts';

/** A text that others wrote, made to stand in a sentence of ours without ending it. */
export function promptData(text: string, max: number): string {
  const plain = text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .replace(/[«»]/g, '"')
    .replace(/\s+/g, ' ')
    .trim();
  return cutWithEllipsis(plain, max);
}
