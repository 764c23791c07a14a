import { messageOf } from '../../../../shared/unknown-values.ts';
import { openSummary } from '../../opencode/feed/open-summary.ts';
import { parseHistory, sessionHistory } from '../../servers/session-history/session-history.ts';
import type { RemoteAgentAuthority, ServerChatContext } from '../agent-authority.ts';
import { answered } from '../engine-answers.ts';
import { readStates, snapshotRead } from '../snapshots/session-reads.ts';

/** What is open is among the last messages, and the whole history can be long. */
const NEWEST = 20;

interface Services {
  readonly authority: Pick<RemoteAgentAuthority, 'context'>;
  log(line: string): void;
}

/** Called before the engine gets the next message. That goes out whatever becomes of this. */
export async function dropOpenSummary({ authority, log }: Services, chatId: string): Promise<void> {
  try {
    const context = await authority.context(chatId);
    const { binding, client } = context;
    const { sessionId: sessionID, directory } = binding;
    if ((await openIn(context)).length === 0) return;
    const stateOf = await readStates(client, directory);
    if (stateOf(sessionID) !== 'idle') return;
    // It may have been finished just before.
    for (const messageID of await openIn(context)) {
      const dropping = client.v2.session.deleteMessage({ sessionID, directory, messageID });
      await answered(dropping, 'remote-open-summary-not-dropped');
    }
  } catch (error) {
    log(`remote: open summary of ${chatId}: ${messageOf(error)}`);
  }
}

async function openIn({ binding, client }: ServerChatContext): Promise<readonly string[]> {
  const { sessionId: sessionID, directory } = binding;
  const listed = client.v2.session.messages({ sessionID, directory, limit: NEWEST });
  const rows = parseHistory(await snapshotRead('history', listed), sessionID);
  return openSummary(sessionHistory(rows));
}
