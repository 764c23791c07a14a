/** What the worker threads answer about texts. */
import { z } from 'zod';
import type { ReplaceResult } from '../../../domain/search/text-matches.ts';
import type { ReplacedText, TextScanHit } from './text-matches.ts';

const count = z.int().nonnegative();

export const replaceResult: z.ZodType<ReplaceResult> = z.object({
  files: count,
  replacements: count,
  failed: z.array(z.string()),
});

export const replacedText: z.ZodType<ReplacedText> = z.object({ text: z.string(), count });

export const textScanHits: z.ZodType<readonly TextScanHit[]> = z.array(
  z.object({
    index: count,
    count,
    lines: z.array(
      z.object({
        line: count,
        text: z.string(),
        ranges: z.array(z.tuple([count, count])),
      }),
    ),
  }),
);
