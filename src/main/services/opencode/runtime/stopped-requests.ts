/** A stopped turn leaves its requests open in the engine, which would go on waiting for answers. */
import { z } from 'zod';

type RequestKind = 'permission' | 'question';

const listedRequest = z.looseObject({ id: z.string(), sessionID: z.string() });
const listedRequests = z.array(listedRequest).catch([]);

export type ListedRequest = z.infer<typeof listedRequest>;

export interface RequestDesk {
  /** What the engine gives, unchecked: it may be unable to tell. */
  list(kind: RequestKind): Promise<unknown>;
  reject(kind: RequestKind, id: string): Promise<unknown>;
}

/**
 * Refusing one request of a session refuses all of them, so this ends as soon as the chat works again.
 * Those for leave that we know go first: the engine may be unable to list any as long as one of them is
 * open.
 */
export async function rejectStopped(
  desk: RequestDesk,
  known: readonly Pick<ListedRequest, 'id' | 'sessionID'>[],
  isStopped: (sessionID: string) => boolean | Promise<boolean>,
): Promise<void> {
  const reject = async (kind: RequestKind, requests: typeof known) => {
    for (const { id, sessionID } of requests) {
      if (await isStopped(sessionID)) await desk.reject(kind, id);
    }
  };
  await reject('permission', known);
  const kinds = ['permission', 'question'] as const;
  await Promise.all(
    kinds.map(async kind => reject(kind, listedRequests.parse(await desk.list(kind)))),
  );
}
