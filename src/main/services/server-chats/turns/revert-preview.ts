/** Tells which files a revert on a server would put back. */
import { z } from 'zod';
import type { RevertedFile, RevertPreview } from '../../../../domain/git/task-changes.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { replyTo } from '../engine-answers.ts';
import { assertRequest } from './change-history.ts';
import type { TurnServices } from './turn-services.ts';

const MESSAGES_MAX = 1000;
const FILES_MAX = 10_000;

const diffSchema = z.object({
  file: z.string().max(2048),
  status: z.enum(['added', 'deleted', 'modified']).default('modified'),
});
type FileDiff = z.infer<typeof diffSchema>;

/** What each turn has changed stands with the message that began it. */
const historySchema = z.array(
  z.looseObject({
    info: z.looseObject({
      id: z.string(),
      summary: z
        .looseObject({ diffs: z.array(diffSchema).catch([]) })
        .optional()
        .catch(undefined),
    }),
  }),
);

export async function revertPreview(
  { authority, messages, mapping }: TurnServices,
  chatId: string,
  messageId: string,
): Promise<RevertPreview> {
  const { client, binding } = await authority.context(chatId);
  assertRequest(await messages(chatId), messageId);
  const { sessionId: sessionID, directory } = binding;
  const [history, project] = await Promise.all([
    replyTo(client.v2.session.messages({ sessionID, directory, limit: MESSAGES_MAX })),
    replyTo(client.v2.project.current({ directory })),
  ]);
  authority.assertCurrent(binding);
  const { data: rows } = historySchema.safeParse(history.data);
  const start = rows?.findIndex(({ info }) => info.id === messageId) ?? -1;
  if (!rows || start < 0 || !project.data) {
    throw new VerdalError('remote-undo-preview-unavailable', undefined, {
      cause: history.error ?? project.error,
    });
  }
  const { hostPath } = mapping(chatId);
  const diffs = rows.slice(start).flatMap(({ info }) => info.summary?.diffs ?? []);
  const files = mergedChanges(diffs).slice(0, FILES_MAX);
  return {
    recorded: project.data.vcs === 'git',
    files: files.map(({ path, kind }) => ({ path: hostPath(path) ?? path, kind })),
    unrecorded: [],
  };
}

/** What all turns together have done to each file; one that came and went is none of them. */
function mergedChanges(diffs: readonly FileDiff[]): readonly RevertedFile[] {
  const files = Map.groupBy(diffs, ({ file }) => file);
  return [...files].flatMap(([path, changes]): readonly RevertedFile[] => {
    const wasThere = changes[0]?.status !== 'added';
    const isThere = changes.at(-1)?.status !== 'deleted';
    if (!wasThere && !isThere) return [];
    if (wasThere && isThere) return [{ path, kind: 'modified' }];
    return [{ path, kind: wasThere ? 'deleted' : 'added' }];
  });
}
