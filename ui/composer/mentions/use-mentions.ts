/** Offers agents and files while the user types a name after an at sign. */
import { type RefObject, useEffect, useMemo, useState } from 'react';
import type { PopupList } from '../../../src/application/composer/composer-keys.ts';
import {
  MENTION_ROWS_MAX,
  type MentionCandidate,
  type MentionRoot,
  mentionAgents,
  mentionAt,
  mentionInsertion,
} from '../../../src/application/composer/mentions.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { isRemoteWorkspacePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import type { BoundDraft } from '../use-draft.ts';
import { useMentionFileSearch } from './use-mention-file-search.ts';

export interface MentionPopup extends PopupList {
  readonly candidates: readonly MentionCandidate[];
  /** There are folders in which files can be found. */
  readonly hasRoots: boolean;
}

interface MentionSources {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  /** Null while nobody types. */
  readonly caret: number | null;
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  readonly draft: BoundDraft;
}

/** Null while there is nothing to offer. */
export function useMentions(sources: MentionSources): MentionPopup | null {
  const { field, caret, chat, settings, draft } = sources;
  const { fileActions } = useApp();
  const agents = useStore(state => state.settings.agents);
  const [dismissed, setDismissed] = useState<number | null>(null);
  const [moved, setMoved] = useState<{ query: string; active: number } | null>(null);
  const found = caret === null ? null : mentionAt(draft.text, caret);
  // Another mention may begin where the dismissed one was.
  if (caret !== null && dismissed !== null && found?.start !== dismissed) setDismissed(null);
  const mention = found && found.start !== dismissed ? found : null;
  // Another list begins at its first.
  if (moved && moved.query !== mention?.query) setMoved(null);
  const query = mention?.query ?? '';
  const roots = useMentionRoots(chat, settings, mention !== null);
  const files = useMentionFileSearch(roots ?? NO_ROOTS, query);

  if (!mention) return null;
  const candidates = [...mentionAgents(query, agents, settings), ...(files ?? [])].slice(
    0,
    MENTION_ROWS_MAX,
  );
  const isEmpty = roots?.length === 0 || files !== null;
  if (candidates.length === 0 && !isEmpty) return null;

  async function pick(index: number) {
    const candidate = candidates[index];
    if (!candidate || !mention) return;
    field.current?.setSelectionRange(mention.start, mention.end);
    // As if it were typed: the caret follows it, and Ctrl+Z takes it back.
    document.execCommand('insertText', false, mentionInsertion(candidate));
    if (candidate.kind === 'agent' || isRemoteWorkspacePath(candidate.path)) return;
    draft.addAttachments(await fileActions.attachPath(candidate.path));
  }

  return {
    candidates,
    hasRoots: roots?.length !== 0,
    count: candidates.length,
    active: Math.max(0, Math.min(moved?.active ?? 0, candidates.length - 1)),
    move: active => setMoved({ query, active }),
    dismiss: () => setDismissed(mention.start),
    pick: index => void pick(index),
  };
}

const NO_ROOTS: readonly MentionRoot[] = [];

/** Null until it is known whether the chat has a folder of its own. */
function useMentionRoots(
  chat: ChatRecord | null,
  { folders }: TaskSettings,
  wanted: boolean,
): readonly MentionRoot[] | null {
  const t = useT();
  const { chats, ports } = useApp();
  const chatId = chat?.id;
  const [workFolder, setWorkFolder] = useState<string | null>();

  useEffect(() => {
    if (!wanted || workFolder || chatId === undefined) return;
    let left = false;
    const path = chats.isKnownToHost(chatId) ? ports.workspace.workFolderPath(chatId) : null;
    Promise.resolve(path)
      .catch(() => null)
      .then(known => !left && setWorkFolder(known));
    return () => {
      left = true;
    };
  }, [wanted, workFolder, chatId, chats, ports]);

  return useMemo(() => {
    if (chatId !== undefined && workFolder === undefined) return null;
    return [
      ...(workFolder ? [{ path: workFolder, label: t('workspace.workFolder') }] : []),
      ...folders.map(({ path }) => ({ path, label: lastSegment(path) || path })),
    ];
  }, [chatId, workFolder, folders, t]);
}
