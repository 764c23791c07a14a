import type { FilePart } from '../../../../domain/message-parts.ts';
import { previewsInApp } from '../../../../domain/preview-kind.ts';
import type { EnginePatchPart } from '../engine-records.ts';
import { type MappingContext, mappedFile } from './mapping-context.ts';

/** The files that one step of an answer has changed, by whatever means. */
export function mapPatchFiles(
  part: EnginePatchPart,
  context: MappingContext,
  knownFiles: ReadonlySet<string>,
): readonly FilePart[] {
  return part.files.flatMap(file => {
    const path = mappedFile(file, context);
    if (path === null) return [];
    return {
      type: 'file',
      id: `${part.id}:${file}`,
      path,
      change: knownFiles.has(path) ? 'modified' : 'created',
      size: 0,
      previewable: previewsInApp(path),
    };
  });
}
