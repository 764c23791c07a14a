/** The files that one step of an answer has changed, by whatever means. */
import { z } from 'zod';
import type { FilePart } from '../../../../domain/message-parts.ts';
import { previewsInApp } from '../../../../domain/preview-kind.ts';
import { isRecord } from '../../../../shared/is-record.ts';
import type {
  EngineAssistantMessage,
  EnginePatchPart,
  EngineUserMessage,
} from '../engine-records.ts';
import { type MappingContext, mappedFile } from './mapping-context.ts';

type FileChange = FilePart['change'] | 'deleted';

/** By the paths that the engine uses. */
export type FileChanges = ReadonlyMap<string, FileChange>;

const CHANGES = { added: 'created', modified: 'modified', deleted: 'deleted' } as const;

const requestSummary = z.object({
  diffs: z.array(z.object({ file: z.string(), status: z.enum(['added', 'modified', 'deleted']) })),
});

/** A patch lists files without what became of them: the engine keeps that with the user's message. */
export function fileChangesOf(
  request: EngineUserMessage | undefined,
  [answer]: readonly EngineAssistantMessage[],
): FileChanges {
  const root = isRecord(answer?.path) ? answer.path.root : undefined;
  const { diffs = [] } = requestSummary.safeParse(request?.summary).data ?? {};
  return new Map(diffs.map(({ file, status }) => [`${root}/${file}`, CHANGES[status]]));
}

export function mapPatchFiles(
  part: EnginePatchPart,
  context: MappingContext,
  knownFiles: ReadonlySet<string>,
  changes: FileChanges = new Map(),
): readonly FilePart[] {
  return part.files.flatMap(file => {
    const path = mappedFile(file, context);
    if (path === null) return [];
    const change = changes.get(file) ?? (knownFiles.has(path) ? 'modified' : 'created');
    if (change === 'deleted') return [];
    const previewable = previewsInApp(path);
    return { type: 'file', id: `${part.id}:${file}`, path, change, size: 0, previewable };
  });
}
