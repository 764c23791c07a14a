/** The text of a file as it is on disk, as the user has edited it, and on its way back. */
import { useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { lineEndingOf, withLineEnding } from '../../../src/application/files/file-texts.ts';
import { isReadOnly } from '../../../src/application/files/workspace-paths.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { FileDraft, FileSave } from '../../../src/application/workspace/file-draft-store.ts';
import type { TextRead } from '../../../src/domain/files/file-listings.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { useFileDraft, useFileDraftStore, useFileSaves } from '../drafts/use-file-drafts.ts';

interface FileTextOptions {
  /** Another number reads the file again. */
  readonly version: number;
  readonly hidden: boolean;
  /** False for a file that isn't read as text. */
  readonly isText: boolean;
}

export interface FileText {
  /** Null until it is read, and when it can't be. */
  readonly content: TextRead | null;
  /** For which the content was read. */
  readonly contentVersion: number;
  /** What the disk holds, with line feeds only. */
  readonly onDisk: string;
  /** The same with the user's edits. */
  readonly text: string;
  readonly draft: FileDraft | undefined;
  /** The user can't save it. */
  readonly readOnly: boolean;
  /** Somebody else wrote the file while it was edited. */
  readonly hasChangedOnDisk: boolean;
  /** Edits of a file that has gone since can still be seen, and copied. */
  readonly failed: boolean;
  readonly saving: boolean;
  change(text: string): void;
  save(): Promise<void>;
  reload(): void;
}

interface KnownContent {
  readonly content: TextRead;
  readonly version: number;
  /** How many saves of the file had ended when it was read. */
  readonly revision: number;
}

export function useFileText(path: string, options: FileTextOptions): FileText {
  const { version, hidden, isText } = options;
  const t = useT();
  const { ports, toasts } = useApp();
  const drafts = useFileDraftStore();
  const draft = useFileDraft(path);
  const readOnly = useStore(({ chats }) => isReadOnly(path, chats));
  const mounted = useMounted();
  /** Also those of another view of the file, which leave this one with an old text. */
  const revision = useFileSaves(path);
  const [saving, setSaving] = useState(false);
  const running = useRef(false);
  /** What a save found or left on disk, which is newer than what was read before it. */
  const [told, setTold] = useState<KnownContent | null>(null);
  const isTold = told?.version === version && told.revision === revision;

  const read = useResource(
    isText ? async () => ({ content: await ports.workspace.read(path), version, revision }) : null,
    [ports, path, version, revision],
    { keep: true, scope: path, paused: hidden || saving || isTold, reuseOnResume: true },
  );
  const newest = newerOf(read.value, told);
  const content = newest?.content ?? null;
  const onDisk = useMemo(() => textOf(content), [content]);

  const save = async () => {
    if (!draft || running.current || content?.kind !== 'text') return;
    running.current = true;
    setSaving(true);
    const written = withLineEnding(draft.text, lineEndingOf(content.text));
    const tell = (next: TextRead) =>
      // At once: the editor would show the old text for a moment when its draft goes before.
      flushSync(() => setTold({ content: next, version, revision: revision + 1 }));
    const tellFailure = (reason: string) => {
      // Who has left the file takes it for saved, and has to know which one it was.
      const name = mounted.current ? '' : `${lastSegment(path)}: `;
      toasts.toast(`${t('files.saveFailed')}: ${name}${reason}`, 'error');
    };
    let fileSave: FileSave | undefined;
    try {
      fileSave = drafts.beginSave(path, draft);
      const current = await ports.workspace.read(path);
      if (current.kind !== 'text' || current.text !== content.text) {
        // The user has to know first that this save would replace somebody else's text.
        if (mounted.current) tell(current);
        else tellFailure(t('files.changedOnDisk'));
        return;
      }
      await ports.workspace.write(path, written);
      if (mounted.current) {
        const size = new TextEncoder().encode(written).length;
        tell({ kind: 'text', text: written, size, truncated: false });
        toasts.toastKey('files.saved', 'info', { name: lastSegment(path) });
      }
      fileSave.saved();
    } catch (error) {
      tellFailure(errorMessageText(t, error));
    } finally {
      fileSave?.finish();
      running.current = false;
      setSaving(false);
    }
  };

  return {
    content,
    contentVersion: newest?.version ?? 0,
    onDisk,
    text: draft?.text ?? onDisk,
    draft,
    readOnly,
    hasChangedOnDisk: content !== null && draft !== undefined && draft.base !== onDisk,
    failed: read.error !== null && !saving && !isTold && !(draft && content),
    saving,
    change: text => drafts.set(path, { text, base: drafts.get(path)?.base ?? onDisk }),
    save,
    reload: read.reload,
  };
}

/** After a save the file is as that left it, until it is read again. */
function newerOf(read: KnownContent | null, told: KnownContent | null): KnownContent | null {
  if (!told || !read) return told ?? read;
  return read.revision >= told.revision || read.version > told.version ? read : told;
}

function textOf(content: TextRead | null): string {
  return content?.kind === 'text' ? content.text.replaceAll('\r\n', '\n') : '';
}

function useMounted() {
  const mounted = useRef(true);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return mounted;
}
