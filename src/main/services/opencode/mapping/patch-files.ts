/** The files that one step of an answer has changed, by whatever means. */
import { z } from 'zod';
import type { FilePart } from '../../../../domain/chats/message-parts.ts';
import { KeptResults } from '../../../../shared/kept-results.ts';
import type {
  EngineAssistantMessage,
  EnginePatchPart,
  EngineUserMessage,
} from '../engine-records.ts';
import { fileCard } from '../tool-steps/files-from-tool.ts';
import { type MappingContext, mappedFile } from './mapping-context.ts';

type FileChange = FilePart['change'] | 'deleted';

/** By the paths that the engine uses, with slashes. */
export type FileChanges = ReadonlyMap<string, FileChange>;

const CHANGES = { added: 'created', modified: 'modified', deleted: 'deleted' } as const;

const requestSummary = z.object({
  diffs: z.array(z.object({ file: z.string(), status: z.enum(['added', 'modified', 'deleted']) })),
});

const NO_CHANGES: FileChanges = new Map();
const changesOfTurns = new KeptResults<EngineUserMessage, FileChanges>();
const cards = new KeptResults<EnginePatchPart, readonly FilePart[]>();

/** A patch lists files without what became of them: the engine keeps that with the user's message. */
export function fileChangesOf(
  request: EngineUserMessage | undefined,
  [answer]: readonly EngineAssistantMessage[],
): FileChanges {
  const root = answer?.path?.root;
  if (!request || root === undefined) return NO_CHANGES;
  return changesOfTurns.get(request, [root], () => {
    const { diffs = [] } = requestSummary.safeParse(request.summary).data ?? {};
    return new Map(
      diffs.map(({ file, status }) => [withSlashes(`${root}/${file}`), CHANGES[status]]),
    );
  });
}

export function mapPatchFiles(
  part: EnginePatchPart,
  context: MappingContext,
  knownFiles: ReadonlySet<string>,
  changes: FileChanges,
): readonly FilePart[] {
  return cards.get(part, [context, knownFiles, knownFiles.size, changes], () =>
    part.files.flatMap(file => {
      const path = mappedFile(file, context);
      if (path === null) return [];
      const known = knownFiles.has(path) ? 'modified' : 'created';
      const change = changes.get(withSlashes(file)) ?? known;
      return change === 'deleted' ? [] : fileCard(`${part.id}:${file}`, path, change);
    }),
  );
}

/** The engine writes the paths of Windows in both ways. */
function withSlashes(path: string): string {
  return path.replaceAll('\\', '/');
}
