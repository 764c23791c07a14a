/** Hunks alone don't tell to which file of a patch they belong, nor that one is moved or deleted. */
import { z } from 'zod';
import { diffHeadingLine } from '../../../../domain/git/diff-headings.ts';
import { diffHunks } from '../tool-steps/diff-hunks.ts';
import type { MappingContext } from './mapping-context.ts';

const patchedFiles = z.array(
  z.object({
    filePath: z.string(),
    movePath: z.string().optional(),
    type: z.string(),
    patch: z.string(),
  }),
);

/** Each file under a heading; nothing for a request that only changes or makes a single file. */
export function patchDetail(files: unknown, { hostPath }: MappingContext): string | undefined {
  const patched = patchedFiles.safeParse(files).data ?? [];
  const goes = patched.some(({ type, movePath }) => type === 'delete' || movePath !== undefined);
  if (patched.length < 2 && !goes) return undefined;
  const shown = (path: string) => hostPath(path) ?? path;
  return patched
    .flatMap(({ filePath, movePath, type, patch }) => {
      const to = type === 'delete' ? null : movePath && shown(movePath);
      const hunks = diffHunks(patch);
      const heading = diffHeadingLine({ path: shown(filePath), to });
      return hunks.startsWith('@@ ') ? [heading, hunks] : [heading];
    })
    .join('\n');
}
